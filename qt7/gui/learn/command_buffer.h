// The command buffer: what has been learned since the last finished block of work, in program
// order, each command with the machine's state at that time.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "qt7/gui/learn/pcd.h"

namespace qt7 {

struct PartCoordinates;
struct PlaceInRun;

struct MbNode {
  MbNode* next = nullptr;
  MbNode* prev = nullptr;
  int32_t record = 0;       // its stored command
  int32_t as_run = -1;      // the same with the values that its names had, -1: it has none
  uint32_t attributes = 0;  // bits of BufferAttribute
  int32_t state = 0;        // the stored machine state
  int hits = 1;             // of a command that takes hits: a recall may bring many
  std::shared_ptr<const PartCoordinates> coordinates;  // in which it counts
  std::shared_ptr<const PlaceInRun> place;             // of the probe behind it; null: as before it
};

int buf_init();
void buf_fin();
int buf_reset(int rc);  // empties it and gives rc back

// A macro frame comes and goes. What it leaves in the buffer then belongs to the frame below.
void buf_enter_frame();
void buf_leave_frame();

// Marks: the first node, the first one of the running macro, or with a mask of attributes the
// nearest node at or before the current one. Null: there is none.
inline constexpr int kMarkMacro = 4, kMarkFirst = 5;
MbNode* buf_mark(int mark);
void buf_mark_node(MbNode& node);
MbNode* buf_current();
MbNode* buf_first();
bool buf_runs_later();  // some of its commands still have to run

// After the current node, which it becomes. state: the machine's when the command began, from
// st_put; extra: attributes beside those of the record.
int buf_insert(const pcd& p, int32_t state, uint32_t extra = 0);
// What comes before a feature belongs to it from then on: the feature's mark leads there.
int buf_insert_at_mark(const pcd& p, bool before);
// Who has the last feature measured again is beside it: of the moves that lead there only the last
// one stays inside.
int buf_put_way_before_feature();
int buf_update(const pcd& p);  // the last acquisition or feature; -1: none
int buf_get_mark(pcd& p);
int buf_put_mark(const pcd& p);
int buf_put_data(MbNode& node, const pcd& p);  // in place of the node's command
int buf_get_data(pcd& p, int32_t record);
int32_t buf_save_data(const pcd& p);

// From the current node back to the mark. Commands by which tip, wrist or table still stand as they
// do stay.
int buf_del(int mark);
int buf_Mbdel(int mark, int stop);  // from the mark on, until a node has an attribute of stop
bool buf_keep_finished();  // drops what follows the last feature, report and way out; false: all
bool buf_keep_in_force();  // drops all but those; false: none
int buf_realize(int rc);   // macro variables become values
// step 1 start, 3 one command, 2 end; ends with the first result that isn't 0.
using BufferVisit = std::function<int(pcd& p, int step, uint32_t attributes)>;
int buf_traverse(pcd& p, const BufferVisit& visit, uint32_t mask);

// Texts that are longer than their argument, above all of text blocks.
int buf_save_text(pcd& p, int argument, std::string_view text);
bool has_saved_text(const pcd& p, int argument);
int buf_get_text(const pcd& p, int argument, std::string& text);

int buf_checkstate(int mark, std::string& differences);
int buf_restorestate(int use_controller);
bool buf_state_needs_no_move();  // of buf_checkstate; else it isn't restored unasked
int st_enter(int rc);
int32_t st_put();  // the state's record, made anew only when the machine's state has changed
int32_t st_curr();
int st_get(int32_t state, std::string& differences);
int st_restore(int use_controller);

void del_var_pcd(const pcd& p, int hits);  // takes back what a deleted command had defined
void del_var_point(const pcd& p, int hits);

}  // namespace qt7
