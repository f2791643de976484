// Mixes in files of their own.
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/load_reports.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mix_records.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/file_group_dialogs.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/filled_text.h"

namespace kavel {
namespace {

constexpr const char *kRigMix = "KavelMixer", *kHostMix = "TavoMixer";

// Only a mix of the same kind can be read. Former versions know none but those of rigs.
bool HasFittingKind(MixReader& reader, bool isHostMixer) {
    // Files below version 8 store no kind, so nothing is read here and the stream stays at the
    // trackgroups. The version tag must therefore come before the mix tag.
    if (reader.Version() < 8) return !isHostMixer;
    const std::string kind = reader.ReadText();
    if (kind == (isHostMixer ? kHostMix : kRigMix)) return true;
    TellOfFile(GetText(kind == kHostMix ? text::MixOfObjects : text::FileHoldsNoMix));
    return false;
}

// Trackgroups gather in the reader and reach the mixer only at the end, but balance values are set
// in the mixer at once. After a false return the caller has to take those back.
bool ReadMixFile(BaseMixer& mixer, const char* path, int promptMode) {
    MIX_IOProcessor stream;
    if (!stream.OpenForRead(IOProcessor::Text, path)) return false;
    MixReader reader(stream, mixer, 1, promptMode, path);
    bool hasMix = false;
    while (const int tag = stream.ReadTag()) {
        if (tag == mixtag::Version) {
            reader.ReadVersion();
        } else if (tag == mixtag::Mix) {
            if (!HasFittingKind(reader, mixer.IsTavoMixer() != 0)) return false;
            reader.ReadTrackgroups();
            hasMix = true;
        } else if (!reader.ReadBalance(tag)) {
            return false;
        }
        if (!stream.IsGood()) return false;  // cut off, or damaged
    }
    // A file with nothing but a version and balance values ends the loop without an error, yet
    // gives no mix.
    if (!hasMix || stream.GetError() == IOProcessor::Failed) return false;
    reader.TakeTrackgroups();
    return true;
}

}  // namespace

// The version goes first, since reading the rest depends on it. NameObjects has to run before the
// trackgroups are written, because the first clip carries the names.
int BaseMixer::SaveMixFile(const char* path) {
    MIX_IOProcessor stream;
    if (!stream.OpenForWrite(IOProcessor::Text, path)) return 0;
    MixWriter writer(stream);
    writer.WriteVersion();
    stream.WriteTag(mixtag::Mix);
    stream.WriteString(IsTavoMixer() ? kHostMix : kRigMix);
    if (IsTavoMixer()) writer.NameObjects(*this);
    writer.WriteTrackgroups(*this);
    stream.EndTag();
    if (!IsTavoMixer()) writer.WriteBalance(*this);
    return stream.Close();
}

int BaseMixer::LoadMixFile(const char* path, int) {
    const int promptMode = ResolveQuietPromptMode(AskUser);
    {
        // The block ends the undo step before the layout is renewed and missing files are shown.
        // The state of the reservoir is put down before reading, which can add sources to it.
        MixEdit edit(*this, text::LoadFile);
        PutSourcesUndo(ReservoirState(GetReservoir()));
        if (!ReadMixFile(*this, path, promptMode)) {
            edit.Cancel();
            return 0;
        }
        ResolveSources();
        ResetPlace();
    }
    UpdateLayout(GetMixerMain(), true);
    if (UsesMissingSource()) ShowMissingMotionFiles(GetMixerMain(), *this);
    return 1;
}

}  // namespace kavel
