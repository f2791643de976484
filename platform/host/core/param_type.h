// Type codes of block parameters and published functions. Scene files store them.
#pragma once

enum class ParamType : int {
    Float = 0,
    Int = 1,
    OnOff = 4,  // read and written as an int
    Text = 8,
    FileName = 9,
    Time = 12,
    Radio = 13,  // the number of the chosen button
    Node = 17,
    Target = 18,
    Nothing = 25,  // only as a result
    Range = 26,
    Controller = 35,
    NodeTable = 0x811,
    TargetTable = 0x812,
    NodeTableByReference = 6161,
    TimeTable = 10252,
};
