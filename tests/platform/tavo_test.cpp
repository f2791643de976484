// The program as its users see it: what it answers, prints and leaves behind.

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

#include "platform/windows/runtime.h"

namespace {

struct Outcome {
    int exitCode = -1;
    std::string output;
    std::string told;  // the lines of standard error that begin with the program's name
};

// Runs the built program as a process of its own, with all its files in a temporary folder. The
// folder is made before the constructor's body, which writes the common input files into it.
class Tavo : public testing::Test {
  protected:
    Tavo() {
        // The program started later inherits this, so its settings go to the test's folder and not
        // to the user's.
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        Write("good.txt", "print (2 + 3)\n");
        Write("bad.txt", "print 1\nnoSuchFunction 2\n");
        // It begins like a saved scene, as the first test shows, so the refusal has to come from
        // what follows the mark.
        Write("broken.tavo", "TAVSCENE and so on");
    }

    std::string Path(const std::string& name) { return folder + "/" + name; }
    void Write(const std::string& name, const std::string& text) { std::ofstream(Path(name)) << text; }
    // A file that is missing or empty gives an empty string, so a test that expects content fails
    // without a separate check.
    std::string Read(const std::string& name) {
        std::ostringstream text;
        text << std::ifstream(Path(name)).rdbuf();
        return text.str();
    }

    // Arguments with a colon in front are files in the test's folder.
    Outcome Run(const std::string& arguments) {
        // The program is taken from the folder of the running test binary.
        std::string command =
            (std::filesystem::read_symlink("/proc/self/exe").parent_path() / "tavo").string();
        // The arguments are split at blanks and each is put in single quotes, so none may itself
        // contain a blank or such a quote.
        std::istringstream words(arguments);
        for (std::string word; words >> word;)
            command += " '" + (word[0] == ':' ? Path(word.substr(1)) : word) + "'";
        int status = std::system((command + " >'" + Path("out") + "' 2>'" + Path("err") + "'").c_str());
        // A program ended by a signal has no exit code and is reported as -1.
        Outcome outcome{WIFEXITED(status) ? WEXITSTATUS(status) : -1, Read("out"), ""};
        std::istringstream errors(Read("err"));
        for (std::string line; std::getline(errors, line);) {
            if (line.starts_with("tavo:")) outcome.told += line + "\n";
        }
        return outcome;
    }

    // What an example writes to /tmp goes to the test's folder; what it reads lies beside it. Returns all
    // that it wrote, by name, and what it printed.
    std::map<std::string, std::string> Play(std::string script) {
        const auto replace = [&](const std::string& from, const std::string& to) {
            // The search goes on behind the inserted text. The test's folder may itself lie under
            // /tmp/, and searching it again would never end.
            for (size_t at = 0; (at = script.find(from, at)) != std::string::npos; at += to.size())
                script.replace(at, from.size(), to);
        };
        replace("/tmp/", Path("played/"));
        replace("examples/", EXAMPLES "/");
        Write("example.txt", script);
        std::filesystem::remove_all(Path("played"));
        std::filesystem::create_directory(Path("played"));
        const Outcome outcome = Run("--run :example.txt");
        // A failed script is reported here, so callers need only look at the files.
        EXPECT_EQ(outcome.exitCode, 0) << outcome.told;
        std::map<std::string, std::string> files = {{"printed", outcome.output}};
        for (const auto& file : std::filesystem::directory_iterator(Path("played")))
            files[file.path().filename()] = Read("played/" + file.path().filename().string());
        return files;
    }

    std::string folder = TemporaryFolder();
};

TEST_F(Tavo, CarriesOutItsOptionsInOrder) {
    // The order shows in the results: each run prints its own 5, and the scene must be saved
    // before it can be opened.
    Outcome outcome = Run("--run :good.txt --save :a.tavo --run :good.txt --open :a.tavo --picture :a.png");
    EXPECT_EQ(outcome.exitCode, 0) << Read("err");
    EXPECT_EQ(outcome.told, "");
    EXPECT_EQ(outcome.output, "5\n5\n");
    EXPECT_TRUE(Read("a.tavo").starts_with("TAVSCENE"));
    EXPECT_TRUE(Read("a.png").starts_with("\x89PNG"));
}

// After a change of what scripts can use: build/release/bin/tavo --reference docs/scripts.md
TEST_F(Tavo, KnowsWhatItsReferenceSays) {
    std::ostringstream kept;
    kept << std::ifstream(EXAMPLES "/../docs/scripts.md").rdbuf();
    // The program writes to a copy, so the file in the source tree stays as it is and can be
    // compared.
    Write("scripts.md", kept.str());
    EXPECT_EQ(Run("--reference :scripts.md").exitCode, 0) << Read("err");
    const std::string written = Read("scripts.md");
    EXPECT_TRUE(written == kept.str()) << "docs/scripts.md is older than the tables in the code";
    // A name or property whose line ends right after the colon has an empty description.
    EXPECT_EQ(written.find("`: \n"), std::string::npos) << "something has no description";
    EXPECT_EQ(written.find("): \n"), std::string::npos) << "a property has no description";
}

TEST_F(Tavo, TellsTheFirstErrorInOneLineAndStops) {
    // Exit code 2 stands for a command line that cannot be understood, 1 for an option that failed
    // while it was carried out. The last member must appear in the message, for a script with the
    // line of the error.
    struct Case {
        const char* arguments;
        int exitCode;
        const char* named;
    };
    for (const Case& c :
         {Case{"--frobnicate x", 2, "--frobnicate"}, Case{"--run", 2, "--run"},
          Case{"--plugin /no/such.dlc", 1, "/no/such.dlc"}, Case{"--plugin :good.txt", 1, "good.txt"},
          Case{"--open :none.tavo", 1, "none.tavo"}, Case{"--open :broken.tavo", 1, "broken.tavo"},
          Case{"--run :none.txt", 1, "none.txt"}, Case{"--run :bad.txt", 1, "bad.txt:2"},
          Case{"--save /no/such/folder/a.tavo", 1, "/no/such/folder/a.tavo"},
          Case{"--picture /no/such/folder/a.png", 1, "/no/such/folder/a.png"}}) {
        SCOPED_TRACE(c.arguments);
        Write("kept.tavo", "a good file");
        // After a failing option come another bad one and a save. Going on would add a second line
        // of error or overwrite kept.tavo. Nothing is added for code 2, since a --run without its
        // argument has to stand last.
        Outcome outcome = Run(std::string("--run :good.txt ") + c.arguments +
                              (c.exitCode == 2 ? "" : " --open :none2.tavo --save :kept.tavo"));
        EXPECT_EQ(outcome.exitCode, c.exitCode) << Read("err");
        EXPECT_EQ(std::count(outcome.told.begin(), outcome.told.end(), '\n'), 1) << Read("err");
        EXPECT_NE(outcome.told.find(c.named), std::string::npos) << outcome.told;
        EXPECT_EQ(Read("kept.tavo"), "a good file");
    }
}

TEST_F(Tavo, PlaysEachExampleTheSameWayEachTime) {
    for (const auto& example : std::filesystem::directory_iterator(EXAMPLES)) {
        if (example.path().extension() != ".txt") continue;
        SCOPED_TRACE(example.path());
        std::ostringstream text;
        text << std::ifstream(example.path()).rdbuf();
        // The second Play begins after the first has read its files into the map, so emptying the
        // folder between them loses nothing.
        std::map<std::string, std::string> files = Play(text.str()), again = Play(text.str());
        // The printed text is always one entry, so 3 means at least two files.
        EXPECT_GE(files.size(), 3u) << "a scene and a picture";
        for (const auto& [name, content] : files) EXPECT_TRUE(content == again[name]) << name << " differs";
    }
}

TEST_F(Tavo, PlaysWhatTheReadmeShows) {
    std::ifstream readme(EXAMPLES "/../README.md");
    std::string script, line;
    while (std::getline(readme, line) && line != "## How to use it") continue;
    // Collects the lines indented by four blanks, without the indent, up to the next heading of
    // the same level, and joins them into one script.
    while (std::getline(readme, line) && !line.starts_with("## "))
        if (line.starts_with("    ")) script += line.substr(4) + "\n";
    EXPECT_TRUE(Play(script).contains("steps.scene"));
}

}  // namespace
