// Modal dialogs whose controls show and edit the values of a parameter block.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

class IParamBlock2;

// The open dialog of a block.
class IParamMap2 {
  public:
    virtual ~IParamMap2() = default;
    virtual void Redraw() = 0;  // shows the block's present values
    virtual HWND Window() = 0;  // null once it is closed
    virtual IParamBlock2* Block() = 0;
};

// The plug-in's procedure in such a dialog. It sees every message first; a nonzero answer means handled.
class ParamMap2UserDlgProc {
  public:
    virtual ~ParamMap2UserDlgProc() = default;
    virtual LRESULT DlgProc(int time, IParamMap2* map, HWND window, unsigned message, WPARAM wParam,
                            LPARAM lParam) = 0;
};

// 1 OK, 0 cancelled or not shown. Values go into the block at once; cancelling puts the old ones back.
int ParamDialog(IParamBlock2* block, int dialogTemplate, HMODULE resources, HWND owner,
                ParamMap2UserDlgProc* procedure);

const std::vector<IParamMap2*>& OpenParamMaps();
