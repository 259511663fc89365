# The tests that run inside the engine already, by their folders or files. The others are still played on engine/.
set(hosted_folders
	actions/ai/senses_test
	actions/ai/walking_test
	actions/ai/words_test
	actions/animation
	actions/camera/looking_test
	actions/camera/view_test
	actions/camera/words_test
	actions/color
	actions/data
	actions/flow
	actions/input
	actions/items/stats_test
	actions/loop
	actions/navmesh
	actions/node
	actions/physics/bodies_test
	actions/physics/casts_test
	actions/physics/character_moves_test
	actions/physics/drive_test
	actions/physics/motion_test
	actions/scene/levels_test
	actions/sprite
	actions/tiles
	actions/time
	actions/transform
	actions/ui
	actions/video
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
