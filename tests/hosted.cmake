# The tests that run inside the engine already, by their folders or files. The others are still played on engine/.
set(hosted_folders
	actions/ai/senses_test
	actions/ai/words_test
	actions/audio
	actions/camera/view_test
	actions/camera/words_test
	actions/color
	actions/combat
	actions/data
	actions/display
	actions/effects/effects_test
	actions/files
	actions/flow
	actions/input/signals_test
	actions/input/words_test
	actions/items
	actions/loop
	actions/navmesh
	actions/node
	actions/physics/character_moves_test
	actions/physics/drive_test
	actions/quests
	actions/scene
	actions/tiles
	actions/transform
	actions/ui
	conditions
	design
	kind/catalogue_test
	kind/hostile_test
	kind/names_for_scripts_test
	kind/words_and_costs_test
	kind/work_test
	machine
	rooms_test
	support
	toolbox)
# Of those in support/, the runner uses some as well.
set(hosted_helpers support/fence.cpp support/jobs.cpp)
set(hosted_sources support/editor.cpp support/host.cpp support/scripts.cpp)
list(TRANSFORM hosted_helpers PREPEND ${CMAKE_CURRENT_LIST_DIR}/)
list(TRANSFORM hosted_sources PREPEND ${CMAKE_CURRENT_LIST_DIR}/)
foreach(folder ${hosted_folders})
	file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/${folder}/*_test.cpp)
	file(GLOB file CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/${folder}.cpp)
	list(APPEND hosted_sources ${found} ${file})
endforeach()
# What starts them, and the scenes.
set(runner_sources engine_process.cpp fence.cpp hosted_cases.cpp jobs.cpp main.cpp played_scene.cpp)
