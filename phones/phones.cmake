# The app as a phone starts it. What packs it lies beside this file.
if(ANDROID)  # its activity loads the game as a library
    add_library(main SHARED ${app_sources})
    target_link_libraries(main PRIVATE game android log)
    target_link_options(main PRIVATE -Wl,-z,max-page-size=16384)  # newer phones' pages
else()
    enable_language(OBJCXX)
    file(GLOB ios_sources CONFIGURE_DEPENDS src/platform/device/*.mm)
    target_sources(platform PRIVATE ${ios_sources})
    set_source_files_properties(${ios_sources} TARGET_DIRECTORY platform
        PROPERTIES COMPILE_OPTIONS -fobjc-arc)
    set(icons ${CMAKE_SOURCE_DIR}/phones/ios/Icons.xcassets)
    set_source_files_properties(${icons} PROPERTIES MACOSX_PACKAGE_LOCATION Resources)
    add_executable(mossglade MACOSX_BUNDLE ${app_sources} ${icons})
    target_link_libraries(mossglade PRIVATE game SDL2main)  # which has the `main` that the system calls
    foreach(framework OpenGLES Photos PhotosUI UIKit UserNotifications)
        target_link_libraries(mossglade PRIVATE "-framework ${framework}")
    endforeach()
    set_target_properties(mossglade PROPERTIES
        MACOSX_BUNDLE_INFO_PLIST ${CMAKE_SOURCE_DIR}/phones/ios/Info.plist
        XCODE_ATTRIBUTE_ASSETCATALOG_COMPILER_APPICON_NAME AppIcon
        XCODE_ATTRIBUTE_PRODUCT_BUNDLE_IDENTIFIER mossglade.app  # signing does not look into Info.plist
        XCODE_ATTRIBUTE_TARGETED_DEVICE_FAMILY "1,2")  # tablets, too
    set(bundle $<TARGET_BUNDLE_CONTENT_DIR:mossglade>)
    add_custom_command(TARGET mossglade POST_BUILD
        COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/data ${bundle}/data
        COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_SOURCE_DIR}/phones/ios/PrivacyInfo.xcprivacy ${bundle})
endif()
