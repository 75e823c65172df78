#pragma once

#include "played_instance.h"

#include <future>
#include <vector>

// What happens on the host's window thread while an instance plays: its generic editor, project files and
// everything that an editor of ours can do.
class WindowThread
{
public:
    WindowThread(unsigned seed, PlayedInstance&, Watchdog::Watched&);

    void act();         // does one thing
    void answer_call(); // of the plug-in, by calling it in turn
    void choose_patch();

    // Ends every note by the usual ways. False when one still sounds after some seconds of music.
    bool falls_silent();

private:
    void edit_as_a_window();
    void set_a_parameter();
    void read_a_parameter();
    void use_project();
    void end_project_work();
    void route();
    void edit_patch();
    void change_effects();
    void change_settings();
    void change_tuning();
    void copy_and_paste();
    void restart();

    Dice dice;
    PlayedInstance& instance;
    Watchdog::Watched& watched; // the thread that this is used on
    OvrinSynthesizer& synth;
    OvrinPatch& patch;
    using Project = std::vector<std::byte>;
    std::vector<Project> projects;
    std::future<Project> project_work; // on another thread; gives what was saved
};
