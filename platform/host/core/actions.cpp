/*
 * Keeps the commands of a plug-in and carries them out on request. A table copies its descriptions
 * and loads their texts from a module when asked. Run finds the table through the class directory,
 * lets it veto the command, and hands the command to the callback activated last for that table.
 * Callbacks are stacked by table id, so deactivating the newest brings back the one before it. The
 * manager stores bare callback pointers, so each must be deactivated before it is deleted.
 */
#include "platform/host/core/actions.h"

#include <algorithm>
#include <charconv>

#include "platform/host/base/cstr.h"
#include "platform/host/base/ids.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/references.h"
#include "platform/windows/resources.h"

ActionTable::ActionTable(uint32_t id, uint32_t contextId, const char* name, HACCEL accelerators, int count,
                         const ActionDescription* descriptions, HMODULE texts)
    : id(id), contextId(contextId), name(name ? name : ""), accelerators(accelerators), texts(texts) {
    // The array is copied and need not outlive the call; a null array or a count of 0 or less
    // gives an empty table.
    if (descriptions && count > 0) this->descriptions.assign(descriptions, descriptions + count);
}

ActionTable::~ActionTable() = default;

BaseInterface* ActionTable::GetInterface(Interface_ID) {
    return nullptr;
}

int ActionTable::NumInterfaces() const {
    return 0;
}

BaseInterface* ActionTable::GetInterfaceAt(int) const {
    return nullptr;
}

void ActionTable::DeleteThis() {
    delete this;
}

bool ActionTable::LoadText(int textId, CStr& text) const {
    char buffer[512];
    bool found = LoadString(texts, textId, buffer, sizeof buffer) > 0;
    text = buffer;
    return found;
}

bool ActionTable::GetButtonText(int id, CStr& text) {
    const ActionDescription* action = Find(id);
    return action && LoadText(action->shortNameText, text);
}

bool ActionTable::GetMenuText(int id, CStr& text) {
    // Goes through the virtual method, so a table that overrides the button text changes its menu
    // text too.
    return GetButtonText(id, text);
}

bool ActionTable::GetDescriptionText(int id, CStr& text) {
    const ActionDescription* action = Find(id);
    return action && LoadText(action->descriptionText, text);
}

bool ActionTable::IsChecked(int) {
    return false;
}

bool ActionTable::IsItemVisible(int) {
    return true;
}

bool ActionTable::IsEnabled(int) {
    return true;
}

// Writes plain decimal digits, the form that ReadPersistentActionId takes back.
void ActionTable::WritePersistentActionId(int id, CStr& text) {
    text = std::to_string(id).c_str();
}

int ActionTable::ReadPersistentActionId(CStr& text) {
    int id = 0;
    const char* end = text.Data() + text.Length();
    auto [stopped, error] = std::from_chars(text.Data(), end, id);
    // The whole text must be a number that this table knows: "12x" stops at the x and gives -1, as
    // does a number too large for int.
    return error == std::errc() && stopped == end && Find(id) ? id : -1;
}

ActionIcon* ActionTable::GetIcon(int) {
    return nullptr;
}

const ActionDescription* ActionTable::Action(int i) const {
    return i >= 0 && i < Count() ? &descriptions[i] : nullptr;
}

const ActionDescription* ActionTable::Find(int commandId) const {
    auto found = std::find_if(descriptions.begin(), descriptions.end(),
                              [&](const ActionDescription& action) { return action.commandId == commandId; });
    return found == descriptions.end() ? nullptr : &*found;
}

ActionCallback* ActionTable::Callback() const {
    return GetCOREInterface()->Actions()->ActiveCallback(id);
}

ActionManager* Interface::Actions() {
    static ActionManager* manager = new ActionManager;  // outlives every plug-in
    return manager;
}

void ActionManager::RegisterContext(uint32_t id, const char* name) {
    // Registering an id again replaces its name.
    contexts[id] = name ? name : "";
}

const char* ActionManager::ContextName(uint32_t id) const {
    auto found = contexts.find(id);
    return found == contexts.end() ? nullptr : found->second.c_str();
}

void ActionManager::Activate(ActionCallback* callback, uint32_t table) {
    if (!callback) return;
    std::vector<ActionCallback*>& callbacks = active[table];
    // Taking out an earlier entry first moves a repeated callback to the newest place and keeps it
    // single, so one Deactivate removes it.
    std::erase(callbacks, callback);
    callbacks.push_back(callback);
}

void ActionManager::Deactivate(ActionCallback* callback, uint32_t table) {
    auto found = active.find(table);
    // The emptied list may stay in the map, which is why ActiveCallback also checks for empty.
    if (found != active.end()) std::erase(found->second, callback);
}

ActionCallback* ActionManager::ActiveCallback(uint32_t table) const {
    auto found = active.find(table);
    return found == active.end() || found->second.empty() ? nullptr : found->second.back();
}

ActionTable* ActionManager::Table(uint32_t id) const {
    for (ClassDesc* description : ClassDirectory::Get().All()) {
        for (int i = 0; i < description->ActionTableCount(); ++i) {
            ActionTable* table = description->ActionTableAt(i);
            // Descriptors may answer null for a table. When two tables share an id, the class
            // registered first wins.
            if (table && table->Id() == id) return table;
        }
    }
    return nullptr;
}

bool ActionManager::Run(uint32_t table, int commandId) {
    PluginCall call;
    ActionTable* actions = Table(table);
    if (!actions || !actions->Find(commandId)) return false;
    // The state is asked anew at each run, so a command that is hidden or disabled does not reach
    // the callback.
    if (!actions->IsItemVisible(commandId) || !actions->IsEnabled(commandId)) return false;
    ActionCallback* callback = actions->Callback();
    return callback && callback->ExecuteAction(commandId) != 0;
}
