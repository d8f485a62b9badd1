// Capacitor runs this after `cap add` and `cap sync`, since its new projects lack the permissions for location and
// photos.
import { readFileSync, writeFileSync } from 'node:fs'

const edit = (file, change) => writeFileSync(file, change(readFileSync(file, 'utf8')))

/** Adds a line for each missing name. Lines that were changed by hand stay. */
const complete = (file, end, entries, line) =>
  edit(file, text => {
    const missing = Object.entries(entries).filter(([name]) => !text.includes(name))
    return text.replace(end, found => missing.map(line).join('') + found)
  })

const androidPermissions = {
  ACCESS_COARSE_LOCATION: '',
  ACCESS_FINE_LOCATION: '',
  BLUETOOTH: 'android:maxSdkVersion="30" ',
  BLUETOOTH_ADMIN: 'android:maxSdkVersion="30" ',
  BLUETOOTH_CONNECT: '',
  BLUETOOTH_SCAN: '',
  POST_NOTIFICATIONS: '',
  READ_EXTERNAL_STORAGE: 'android:maxSdkVersion="32" ',
  WRITE_EXTERNAL_STORAGE: 'android:maxSdkVersion="29" ',
}

const reason = text => `<string>${text}</string>`
const locating = reason('Your location is noted with your work, and followed where your company has turned that on.')
const iosProperties = {
  NSLocationWhenInUseUsageDescription: locating,
  NSLocationAlwaysAndWhenInUseUsageDescription: locating,
  NSCameraUsageDescription: reason('You can attach photos that you take.'),
  NSPhotoLibraryUsageDescription: reason('You can attach your photos.'),
  NSPhotoLibraryAddUsageDescription: reason('Photos that you take are kept in your library.'),
  // These two show saved documents among the files of the phone.
  UIFileSharingEnabled: '<true/>',
  LSSupportsOpeningDocumentsInPlace: '<true/>',
}

if (process.env.CAPACITOR_PLATFORM_NAME === 'android') {
  complete(
    'android/app/src/main/AndroidManifest.xml',
    '</manifest>',
    androidPermissions,
    ([name, limit]) => `    <uses-permission android:name="android.permission.${name}" ${limit}/>\n`,
  )
  // Before Android 8 the native code sends uploads without their content.
  edit('android/variables.gradle', text => text.replace(/minSdkVersion = 2[0-5]/, 'minSdkVersion = 26'))
}

if (process.env.CAPACITOR_PLATFORM_NAME === 'ios')
  complete(
    'ios/App/App/Info.plist',
    /<\/dict>\s*<\/plist>/,
    iosProperties,
    ([name, value]) => `\t<key>${name}</key>\n\t${value}\n`,
  )
