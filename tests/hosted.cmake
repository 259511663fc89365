# The tests that run inside the engine already. The others are still played on engine/.
set(hosted_folders support)
set(hosted_sources ${CMAKE_CURRENT_LIST_DIR}/support/host.cpp ${CMAKE_CURRENT_LIST_DIR}/support/scripts.cpp)
foreach(folder ${hosted_folders})
	file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/${folder}/*_test.cpp)
	list(APPEND hosted_sources ${found})
endforeach()
