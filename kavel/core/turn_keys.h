// Keys of the body's heading and lean in files.
#pragma once

namespace kavel {

struct TurnKeyList;
struct TurnKeyRecord;

void WriteTurnKeyRecord(const TurnKeyRecord& record);
void ReadTurnKeyRecord(TurnKeyRecord& record);
void WriteTurnKeyList(const TurnKeyList& list);

}  // namespace kavel
