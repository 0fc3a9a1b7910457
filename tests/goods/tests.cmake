# Draws what the shop sells, one by one in the room: see goods.cpp.
add_executable(goods ${CMAKE_CURRENT_LIST_DIR}/goods.cpp)
target_link_libraries(goods PRIVATE game)
target_include_directories(goods PRIVATE ${CMAKE_CURRENT_LIST_DIR}/..)
