// One call or assignment of a script. A change that finds no hold may open one and leave it open: what the
// call leaves open is accepted at its end and is a step of its own. After an error it is taken back.
#pragma once

class ScriptedChange {
  public:
    explicit ScriptedChange(const char* name);
    ~ScriptedChange();
    ScriptedChange(const ScriptedChange&) = delete;
    ScriptedChange& operator=(const ScriptedChange&) = delete;

    static bool IsRunning();

  private:
    const char* name;
    int depth;
    int errors;
};
