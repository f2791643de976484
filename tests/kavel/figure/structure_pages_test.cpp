// The structure pages: what is set there the rig has, at once and in one undo step.
#include "kavel/figure/structure_pages.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/resources.h"
#include "platform/host/core/class_desc.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using namespace xtras_section;

// Drives the structure pages through the fixture's simulated user and checks the rig, the page and
// the undo record against each other. The page has two sections that fold away, and a test that
// needs one calls OpenSections before it works in its panel.
class StructurePages : public PanelTest {
  protected:
    // Presses the header of each section whose panel isn't visible yet; header 0 belongs to the
    // twist links and header 1 to the Xtras. An open section is left alone, and a header counts
    // only if its parent is the given page, so one that is found on another page isn't pressed.
    static void OpenSections(HWND page) {
        for (int header : {0, 1}) {
            const HWND line = User::Find(section_header::Dialog, header);
            if (line && GetParent(line) == page &&
                !IsWindowVisible(header ? GetXtrasPanel() : GetTwistLinksPanel()))
                User::Press(line, section_header::Header);
        }
    }
};

TEST_F(StructurePages, ShapeTheRigInFigureMode) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    const HWND page = OpenPage(PageFigureStructure);
    ASSERT_TRUE(page);
    Draw("structure");
    // Each row types a count for one part and takes it back, so no row builds on the one before.
    const struct {
        int spinner, part, count;
    } COUNTS[] = {{structure_page::TailSpinner, part::Tail, 3},
                  {structure_page::SpineSpinner, part::Spine, 6},
                  {structure_page::LegsSpinner, part::LeftLeg, 4},
                  {structure_page::FingerLinksSpinner, part::LeftFingers, 2},
                  {structure_page::ToeLinksSpinner, part::LeftToes, 1},
                  {structure_page::NeckSpinner, part::Neck, 2}};
    for (const auto& [spinner, part, count] : COUNTS) {
        SCOPED_TRACE(spinner);
        const int before = rig.GetNumLinks(part);
        ASSERT_TRUE(HostUser::TypeValue(page, spinner, std::to_string(count)));
        EXPECT_EQ(rig.GetNumLinks(part), count);
        // A single undo has to be enough for a typed count, and the spinner has to follow the rig
        // back without the page being opened again.
        ASSERT_TRUE(Undo());
        EXPECT_EQ(rig.GetNumLinks(part), before);
        EXPECT_EQ(ReadSpinner(page, spinner), before);
    }
    // Also of fingers that there aren't yet.
    for (const auto& [spinner, count] : {std::pair(structure_page::FingersSpinner, "0"),
                                         {structure_page::FingerLinksSpinner, "2"},
                                         {structure_page::FingersSpinner, "4"}})
        ASSERT_TRUE(HostUser::TypeValue(page, spinner, count));
    // The links were set while there were no fingers, so the page must keep them until there are
    // some. Four fingers of two links take the numbers 0 to 7; node 7 is link 1 of finger 3 (3 * 2
    // + 1) and exists only if both counts were used.
    EXPECT_EQ(ReadSpinner(page, structure_page::FingerLinksSpinner), 2);
    EXPECT_TRUE(rig.GetNode(part::LeftFingers, 7));

    const float height = rig.GetHeight();
    // The steps of a spin are distances from its start and don't add up: after 10 and 40 the rig
    // is 40 taller, not 50.
    ASSERT_TRUE(HostUser::Spin(page, structure_page::HeightSpinner, {10, 40}));
    EXPECT_NEAR(rig.GetHeight(), height + 40, 0.1);
    // The false ends the spin without keeping it, so the height goes back to the 40 that was kept
    // before.
    ASSERT_TRUE(HostUser::Spin(page, structure_page::HeightSpinner, {10}, false));
    EXPECT_NEAR(rig.GetHeight(), height + 40, 0.1);
    // One undo goes all the way to the first height: the two steps of the kept spin are one undo
    // step, and the spin that was given up left none of its own.
    ASSERT_TRUE(Undo());
    EXPECT_NEAR(rig.GetHeight(), height, 0.1);

    ASSERT_TRUE(User::Press(page, structure_page::Arms));
    EXPECT_FALSE(rig.GetArms());
    EXPECT_FALSE(User::Press(page, structure_page::Knuckles)) << "there are no knuckles without arms";
    ASSERT_TRUE(Undo());
    EXPECT_TRUE(rig.GetArms());
    // Undo changes the rig behind the page's back, so the check box has to be read again as well.
    EXPECT_TRUE(IsDlgButtonChecked(page, structure_page::Arms));
    ASSERT_TRUE(User::Press(page, structure_page::Prop1));
    EXPECT_TRUE(rig.GetProp1Exists());
    OpenSections(page);
    Draw("sections");
    ASSERT_TRUE(User::Press(GetTwistLinksPanel(), twist_links_section::TwistLinks));
    EXPECT_TRUE(rig.GetTwists());
    ASSERT_TRUE(HostUser::TypeValue(GetTwistLinksPanel(), twist_links_section::ThighSpinner, "3"));
    EXPECT_EQ(rig.GetNumLinks(part::LeftThighTwist), 3);
}

// This is one long session. Each step works on the Xtras and the selection that the steps before
// it left, so they can't be reordered or taken out singly.
TEST_F(StructurePages, MakeAndHangExtraChains) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    OpenSections(OpenPage(PageFigureStructure));
    const HWND panel = GetXtrasPanel();
    // Bound once and read after many undos and redos, which holds as long as the rig keeps this
    // same record object.
    const SkeletonRecord& record = *rig.records.record;
    // Looks the node up anew at each call, by its place in the rig's order. The same index can
    // mean another Xtra after one was added, renamed or deleted.
    const auto node = [&](int xtra) { return rig.GetNode(XtraIndexToId(xtra), 0); };
    const auto text = [&](int control) {
        char shown[100] = "";
        GetWindowText(GetDlgItem(panel, control), shown, sizeof shown);
        return std::string(shown);
    };
    // Without an Xtra there is nothing to delete or to mirror, so both buttons have to refuse the
    // press.
    EXPECT_FALSE(User::Press(panel, DeleteXtras));
    EXPECT_FALSE(User::Press(panel, Opposites));

    ASSERT_TRUE(User::Press(panel, CreateXtra));
    ASSERT_EQ(GetXtraCount(record), 1);
    EXPECT_TRUE(node(0)->Selected());
    ASSERT_TRUE(Undo());
    ASSERT_TRUE(Redo());
    ASSERT_TRUE(HostUser::Return(panel, NameField, "Wing")) << "it is selected again";
    EXPECT_STREQ(rig.GetXtraName(node(0)), "Wing");
    ASSERT_TRUE(HostUser::Spin(panel, LinksSpinner, {10, 20}));
    const int links = GetPartLinkCount(rig, part::FirstXtra);
    EXPECT_GT(links, 1);
    // The spin had two steps, yet one undo returns to the single link that a new Xtra starts with.
    ASSERT_TRUE(Undo());
    EXPECT_EQ(GetPartLinkCount(rig, part::FirstXtra), 1);
    ASSERT_TRUE(theHold.Redo());

    ASSERT_TRUE(User::Press(panel, Pick));
    // A node of another rig is no parent for this Xtra. The click must neither hang it there nor
    // end the picking, because the next click has to work without Pick being pressed again.
    HostUser::Click(other.GetNode(part::Spine, 0));
    EXPECT_NE(text(ParentField), rig.GetNode(part::LeftArm, 0)->Name());
    HostUser::Click(rig.GetNode(part::LeftArm, 0));
    EXPECT_EQ(node(0)->Parent(), rig.GetNode(part::LeftArm, 0));
    EXPECT_EQ(text(ParentField), rig.GetNode(part::LeftArm, 0)->Name());

    ASSERT_TRUE(User::Press(panel, Opposites));
    ASSERT_TRUE(User::Select(panel, List, {0, 1}));
    // Takes the partner away while both are selected. What remains of the selection must still be
    // usable, which the new name then shows.
    ASSERT_TRUE(Undo());
    ASSERT_TRUE(HostUser::Return(panel, NameField, "Fin")) << "the other one is still selected";
    EXPECT_STREQ(rig.GetXtraName(node(0)), "Fin");
    ASSERT_TRUE(User::Press(panel, Opposites));
    ASSERT_EQ(GetXtraCount(record), 2);
    EXPECT_FALSE(User::Press(panel, Opposites)) << "both have a partner";
    EXPECT_EQ(rig.GetXtraOpposite(node(0)), node(1));
    Draw("xtras");
    ASSERT_TRUE(User::Press(panel, Symmetric));
    // With Symmetric on, choosing one line selects its partner too. The name field stays empty
    // then, as there is no single name to show.
    ASSERT_TRUE(User::Select(panel, List, {1}));
    EXPECT_TRUE(node(0)->Selected() && node(1)->Selected());
    EXPECT_EQ(text(NameField), "");
    ASSERT_TRUE(User::Press(panel, CreateXtra));
    EXPECT_EQ(node(2)->Parent(), rig.GetNode(part::Horizontal, 0)) << "beside none of the two";
    ASSERT_TRUE(Undo());
    // Selecting a node of the body leaves no Xtra selected, so the panel has nothing to delete.
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_FALSE(User::Press(panel, DeleteXtras)) << "the list follows the scene";
    // Symmetric is still on, so the click takes in the partner and one press deletes both; one
    // undo then brings both back.
    HostUser::Click(node(0));
    ASSERT_TRUE(User::Press(panel, DeleteXtras));
    EXPECT_EQ(GetXtraCount(record), 0);
    // Counts the lines of the list box itself, to compare what the user sees with what the record
    // holds.
    const auto shown = [&] { return SendMessage(GetDlgItem(panel, List), LB_GETCOUNT, 0, 0); };
    EXPECT_EQ(shown(), 0);
    ASSERT_TRUE(Undo());
    EXPECT_EQ(GetXtraCount(record), 2);
    EXPECT_EQ(shown(), 2);
    // Deletes through the rig and not through the panel; the list must follow that too.
    rig.DeleteXtra(node(1));
    EXPECT_EQ(shown(), 1) << "whoever does it";
    // Pressed a second time, to leave the switch as the test found it.
    ASSERT_TRUE(User::Press(panel, Symmetric));
}

// Whatever is done to other rigs, and in whatever order the Xtras come.
TEST_F(StructurePages, ListTheXtrasOfTheirRigAsTheyAreSelected) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    // The other rig has to be in figure mode itself, because CreateXtra refuses to work outside
    // it.
    other.EnterMode(ModeFigure, 1);
    Open(rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    OpenSections(OpenPage(PageFigureStructure));
    const HWND panel = GetXtrasPanel();
    // Each new Xtra is selected at once, so the name goes to the one just made. The names are out
    // of order on purpose: the rig sorts them to Horn, Plume, Wing, and Plume, the last one made,
    // ends up in the middle.
    for (const char* name : {"Wing", "Horn", "Plume"}) {
        ASSERT_TRUE(User::Press(panel, CreateXtra));
        ASSERT_TRUE(HostUser::Return(panel, NameField, name));
    }
    other.CreateXtra(3, "Crest");
    // Lets the messages that the change to the other rig may have caused arrive first. The name
    // after it must still go to Plume.
    ProcessMessages();
    ASSERT_TRUE(HostUser::Return(panel, NameField, "Fin"));
    // As Fin it stood before Horn, and the undo moves it back between the two. The selection has
    // to move along both times, or the next press would delete Horn or Wing.
    ASSERT_TRUE(Undo());
    ASSERT_TRUE(User::Press(panel, DeleteXtras));
    ASSERT_EQ(GetXtraCount(*rig.records.record), 2);
    EXPECT_STREQ(GetXtra(*rig.records.record, 0)->name, "Horn");
    EXPECT_STREQ(GetXtra(*rig.records.record, 1)->name, "Wing");
    EXPECT_EQ(GetXtraCount(*other.records.record), 1);
    ASSERT_TRUE(Undo());
    ASSERT_TRUE(User::Press(panel, DeleteXtras));
    EXPECT_EQ(GetXtraCount(*rig.records.record), 2) << "the one that came back is selected, and no other";
}

TEST_F(StructurePages, SelectANewXtraAloneWherePartnersAreSelectedTogether) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    OpenSections(OpenPage(PageFigureStructure));
    const HWND panel = GetXtrasPanel();
    ASSERT_TRUE(User::Press(panel, Symmetric));
    ASSERT_TRUE(User::Press(panel, CreateXtra));
    ASSERT_TRUE(User::Press(panel, Opposites));
    // The pair is still selected here. The new Xtra has to replace that selection even with
    // Symmetric on, or the name would have no single Xtra to go to.
    ASSERT_TRUE(User::Press(panel, CreateXtra));
    EXPECT_TRUE(HostUser::Return(panel, NameField, "Tusk"));
    EXPECT_EQ(core->SelectedCount(), 1);
    ASSERT_TRUE(User::Press(panel, Symmetric));
}

// A man of 180 falls as one does, however small he was drawn.
TEST_F(StructurePages, LetARigFallAsItsHeightAsks) {
    ASSERT_TRUE(HostUser::Create(ClassDescriptor(PluginClass::Master), {{400, 400}, {400, 350}}));
    auto* rig = static_cast<KavMaster*>(GetMotionPanel().panelMaster);
    ASSERT_TRUE(rig);
    // The rig as it was drawn gives the measure: gravity must grow in step with height, so half
    // the height means half the acceleration.
    const float perHeight = rig->GetGravAccel() / rig->GetHeight();
    const auto expectFall = [&](float height) {
        // An ASSERT in a lambda leaves only the lambda: with a wrong height the gravity isn't
        // compared, but the test goes on.
        ASSERT_NEAR(rig->GetHeight(), height, 0.01f);
        EXPECT_NEAR(rig->GetGravAccel(), perHeight * height, 0.1f);
    };
    ASSERT_TRUE(HostUser::TypeValue(Page(PageCreationStructure), structure_page::HeightSpinner, "180"));
    expectFall(180);
    Open(*rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    ASSERT_TRUE(HostUser::TypeValue(OpenPage(PageFigureStructure), structure_page::HeightSpinner, "90"));
    // The second press leaves figure mode again, so gravity is measured on the rig as it is
    // animated.
    ASSERT_TRUE(Press(main_page::FigureMode));
    expectFall(90);
    ASSERT_TRUE(Undo());
    ASSERT_TRUE(Undo());
    expectFall(180);
    // The creation page writes what is typed into these shared parameters. They are set back so
    // that later tests don't start with this height.
    structureParams = {};
}

TEST_F(StructurePages, ShapeTheFeetOfANewRigForAllTimes) {
    ASSERT_TRUE(HostUser::Create(ClassDescriptor(PluginClass::Master), {{400, 400}, {400, 250}}));
    KavMaster& rig = static_cast<KavMaster&>(*GetMotionPanel().panelMaster);
    ASSERT_TRUE(HostUser::TypeValue(Page(PageCreationStructure), structure_page::AnkleSpinner, "0"));
    const Point3 toe = PlaceOf(rig.GetNode(part::LeftToes, 0));
    // Takes back two steps and does them again, so that the toe is also compared on a figure that
    // redo has restored.
    for (int step = 0; step < 2; ++step) ASSERT_TRUE(theHold.Undo());
    for (int step = 0; step < 2; ++step) ASSERT_TRUE(theHold.Redo());
    // The feet were shaped at the start of time; a second later the toe must stand where it stood
    // then.
    core->SetTime(TicksPerSecond);
    EXPECT_LT(Length(PlaceOf(rig.GetNode(part::LeftToes, 0)) - toe), 0.01f);
    structureParams = {};
}

TEST_F(StructurePages, GiveUpADragThatTheyDontSeeTheEndOf) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(main_page::FigureMode));
    const float height = rig.GetHeight();
    const HWND spinner = GetDlgItem(OpenPage(PageFigureStructure), structure_page::HeightSpinner);
    // The button goes down and the mouse moves up, which raises the value, but no button-up ever
    // reaches the spinner.
    User::Mouse(spinner, WM_LBUTTONDOWN, 3, 10);
    User::Mouse(spinner, WM_MOUSEMOVE, 3, -200);
    EXPECT_GT(rig.GetHeight(), height + 1);
    HostUser::ShowTask(TASK_NONE);
    // The drag must not leave its undo record open, or later changes would end up in it. The
    // height it had set is taken back too.
    EXPECT_FALSE(theHold.Holding());
    EXPECT_NEAR(rig.GetHeight(), height, 0.01f);
}

TEST_F(StructurePages, TellHowTheNextRigWillBe) {
    // Differs from the rig made below in height and tail links, so that loading its file shows.
    KavMaster& model = MakeRig({.height = 90, .tailLinks = 7});
    const std::string file = core->Folder(Interface::FOLDER_TEMPORARY) + "/model.fig";
    ASSERT_TRUE(model.SaveFigFile(file.c_str()));
    ChooseCreateClass(ClassDescriptor(PluginClass::Master));
    const HWND page = Page(PageCreationStructure);
    ASSERT_TRUE(page);
    Draw("creation");
    // There is no rig yet, so the count goes to the shared parameters, from which the next rig is
    // made.
    ASSERT_TRUE(HostUser::TypeValue(page, structure_page::TailSpinner, "3"));
    EXPECT_EQ(structureParams.tailLinks, 3);
    for (int press = 0; press < 2; ++press) ASSERT_TRUE(User::Press(page, structure_page::Knuckles));
    EXPECT_FALSE(structureParams.shortThumb) << "only knuckles have one";
    ASSERT_TRUE(HostUser::Create(ClassDescriptor(PluginClass::Master), {{400, 400}, {400, 250}}));
    ASSERT_TRUE(GetMotionPanel().panelMaster);
    KavMaster& rig = static_cast<KavMaster&>(*GetMotionPanel().panelMaster);
    EXPECT_EQ(rig.GetNumLinks(part::Tail), 3);
    ASSERT_TRUE(HostUser::TypeValue(Page(PageCreationStructure), structure_page::SpineSpinner, "6"));
    EXPECT_EQ(rig.GetNumLinks(part::Spine), 6) << "it can still be shaped";
    // Changed without the page; RefreshRollouts is what makes the spinners read the rig again.
    rig.SetNumLinks(part::Tail, 5);
    rig.RefreshRollouts();
    EXPECT_EQ(ReadSpinner(Page(PageCreationStructure), structure_page::TailSpinner), 5);

    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Point3 place = PlaceOf(centre);
    // The answer to the file dialog has to be ready before Load is pressed.
    User::ChooseFile({file});
    ASSERT_TRUE(User::Press(Page(PageCreationStructure), new_structure_page::Load));
    EXPECT_EQ(rig.GetNumLinks(part::Tail), 7);
    EXPECT_NEAR(rig.GetHeight(), model.GetHeight(), 0.1f);
    EXPECT_NEAR(rig.GetGravAccel(), model.GetGravAccel(), 0.5f);
    // Loading a figure changes the shape but not where the rig stands. Only x and y are compared,
    // since the centre of a rig of another size may lie higher or lower.
    EXPECT_NEAR(PlaceOf(centre).x, place.x, 0.01f);
    EXPECT_NEAR(PlaceOf(centre).y, place.y, 0.01f);
    structureParams = {};
}

}  // namespace
}  // namespace kavel
