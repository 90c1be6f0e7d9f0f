Pod::Spec.new do |s|
  s.name = 'StoreCountry'
  s.version = '1.0.0'
  s.summary = "The country of the phone's App Store account"
  s.author = 'Tavrel'
  s.homepage = 'https://docs.expo.dev/modules/'
  # Swift refuses to import ExpoModulesCore into a module for an older iOS than its own.
  s.platforms = { :ios => '16.4' }
  s.swift_version = '5.9'
  s.source = { git: '' }
  s.static_framework = true
  s.dependency 'ExpoModulesCore'
  s.pod_target_xcconfig = { 'DEFINES_MODULE' => 'YES' }
  s.source_files = '*.swift'
end
