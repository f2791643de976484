// Action tables: the plug-in describes its commands, the host asks for their texts and state and runs them.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

class ActionTable;
class BaseInterface;
class CStr;
struct Interface_ID;

// Ids are kept as given; some are negative.
struct ActionDescription {
    int commandId = 0;
    int descriptionText = 0;
    int shortNameText = 0;
    int categoryText = 0;
};

// Runs the actions of one table. Deactivated before it is deleted.
class ActionCallback {
  public:
    virtual ~ActionCallback() = default;
    virtual int ExecuteAction(int id) = 0;  // 0 = not handled
};

// The picture of an action: an image of an icon file.
class ActionIcon {
  public:
    ActionIcon(const char* iconFile, int index) : file(iconFile ? iconFile : ""), index(index) {}

    std::string file;
    int index;
};

class ActionTable {
  public:
    ActionTable(uint32_t id, uint32_t contextId, const char* name, HACCEL accelerators, int count,
                const ActionDescription* descriptions, HMODULE texts);
    virtual ~ActionTable();
    virtual BaseInterface* GetInterface(Interface_ID id);
    virtual int NumInterfaces() const;
    virtual BaseInterface* GetInterfaceAt(int i) const;
    virtual void DeleteThis();
    virtual bool GetButtonText(int id, CStr& text);
    virtual bool GetMenuText(int id, CStr& text);
    virtual bool GetDescriptionText(int id, CStr& text);
    virtual bool IsChecked(int id);
    virtual bool IsItemVisible(int id);
    virtual bool IsEnabled(int id);
    virtual void WritePersistentActionId(int id, CStr& text);
    virtual int ReadPersistentActionId(CStr& text);  // -1 when the text names no action
    virtual ActionIcon* GetIcon(int id);

    uint32_t Id() const { return id; }
    uint32_t ContextId() const { return contextId; }
    const char* Name() const { return name.c_str(); }
    HACCEL Accelerators() const { return accelerators; }
    int Count() const { return static_cast<int>(descriptions.size()); }
    const ActionDescription* Action(int i) const;  // by position; null beyond the end
    const ActionDescription* Find(int commandId) const;
    ActionCallback* Callback() const;  // the newest active one, or null

  private:
    bool LoadText(int textId, CStr& text) const;

    uint32_t id;
    uint32_t contextId;
    std::string name;
    HACCEL accelerators;
    std::vector<ActionDescription> descriptions;
    HMODULE texts;
};

// Knows the contexts and which callbacks are active. Reached through the core interface.
class ActionManager {
  public:
    void RegisterContext(uint32_t id, const char* name);  // again is harmless
    const char* ContextName(uint32_t id) const;           // null when unknown
    void Activate(ActionCallback* callback, uint32_t table);
    void Deactivate(ActionCallback* callback, uint32_t table);
    ActionCallback* ActiveCallback(uint32_t table) const;  // the newest active one, or null

    // The tables of the plug-in's class descriptors, asked for anew at each call.
    ActionTable* Table(uint32_t id) const;

    // What a key, a menu or a button does: asks visible and enabled, then runs the action.
    bool Run(uint32_t table, int commandId);

  private:
    std::map<uint32_t, std::string> contexts;
    std::map<uint32_t, std::vector<ActionCallback*>> active;  // by table, the newest last
};
