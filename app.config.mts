import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ConfigContext } from 'expo/config';
import { type ConfigPlugin, withAppDelegate, withDangerousMod } from 'expo/config-plugins';

const projectId = process.env.EXPO_PUBLIC_PUSH_PROJECT_ID;

const NO_CARD_ISSUING = '-dontwarn com.stripe.android.pushProvisioning.**';

/**
 * The card processor's package names classes of a library for issuing cards, which this app lacks. Without this rule,
 * Android's release builds would fail.
 */
const withoutCardIssuing: ConfigPlugin = (config) =>
  withDangerousMod(config, [
    'android',
    (project) => {
      const rules = join(project.modRequest.platformProjectRoot, 'app/proguard-rules.pro');
      if (!readFileSync(rules, 'utf8').includes(NO_CARD_ISSUING)) {
        appendFileSync(rules, `\n${NO_CARD_ISSUING}\n`);
      }
      return project;
    },
  ]);

const LAUNCHED = 'return super.application(application, didFinishLaunchingWithOptions: launchOptions)';

const BACKGROUND_START = `
extension AppDelegate {
  /// Runs the app's code without a screen. The scene that connects when the app is opened takes over what runs.
  func startWithoutScene() {
    // None until the phone is unlocked after a restart: no file can be read before, and the app's code would fail.
    let tasks = UserDefaults.standard.dictionary(forKey: "EXTaskService") ?? [:]
    guard window == nil, !tasks.isEmpty, let factory = reactNativeFactory else { return }

    AppController.initializeWithoutStarting()
    let updates = AppController.sharedInstance
    if updates.isActiveController {
      updates.start()
      // A scene that connects before this has ended stays on its splash screen, so nothing else may happen meanwhile. It
      // takes milliseconds, unless a file of the update is missing: then the code runs that was built in.
      let end = Date() + 3
      while updates.launchAssetUrl() == nil && Date() < end { Thread.sleep(forTimeInterval: 0.002) }
    }
    factory.rootViewFactory.initializeReactHost(
      launchOptions: nil,
      bundleConfiguration: factory.bundleConfiguration,
      // Not its default(): release builds have none, and Swift would end the app there.
      devMenuConfiguration: factory.devMenuConfiguration ?? RCTDevMenuConfiguration()
    )
  }
}
`;

/** Finds what this or an older `withBackgroundStart` has written: `prebuild --no-clean` keeps the file. */
const OWN_PARTS =
  /^internal import EXUpdates\n|^[^\n]*self\.startWithoutScene\(\)[^\n]*\n|\nextension AppDelegate {\n.*?\n}\n/gms;

/**
 * An iPhone also starts the app when its user crosses a fence or drives. Such a start may have no scene, without which
 * Expo doesn't run the app's code. So this runs the code if no scene connects within half a second.
 */
const withBackgroundStart: ConfigPlugin = (config) =>
  withAppDelegate(config, (project) => {
    const contents = project.modResults.contents.replace(OWN_PARTS, '');
    if (!contents.includes(LAUNCHED)) throw new Error('Expo starts the app on iPhones in another way now');
    const start = 'DispatchQueue.main.asyncAfter(deadline: .now() + 0.5) { self.startWithoutScene() }';
    const withStart = contents.replace(LAUNCHED, `${start}\n    ${LAUNCHED}`);
    project.modResults.contents = `internal import EXUpdates\n${withStart}${BACKGROUND_START}`;
    return project;
  });

const collected = (types: string[], ...purposes: string[]) =>
  types.map((type) => ({
    NSPrivacyCollectedDataType: `NSPrivacyCollectedDataType${type}`,
    NSPrivacyCollectedDataTypeLinked: true,
    NSPrivacyCollectedDataTypeTracking: false,
    NSPrivacyCollectedDataTypePurposes: purposes.map((each) => `NSPrivacyCollectedDataTypePurpose${each}`),
  }));

/** The data that the app collects, as `docs/building.md` lists it for the App Store. */
const COLLECTED = [
  ...collected(
    [
      'Name',
      'EmailAddress',
      'PhoneNumber',
      'UserID',
      'Contacts',
      'PhysicalAddress',
      'PreciseLocation',
      'PaymentInfo',
      'OtherFinancialInfo',
      'OtherDataTypes',
      'PhotosorVideos',
      'OtherUserContent',
      'EmailsOrTextMessages',
      'CustomerSupport',
    ],
    'AppFunctionality',
  ),
  ...collected(
    ['DeviceID', 'ProductInteraction', 'CrashData', 'PerformanceData', 'OtherDiagnosticData'],
    'AppFunctionality',
    'Analytics',
  ),
];

/**
 * `app.json`, and what comes from the build's settings: the Expo project, the maps' keys, Android's push file, Apple
 * Pay's merchant id and the account of the crash reporter.
 */
export default ({ config }: ConfigContext) => ({
  ...config,
  extra: {
    // The app has no router. Without this, Expo says at each start that it looks for a router's pages in `src/app`.
    router: { root: 'app' },
    ...(projectId && { eas: { projectId } }),
  },
  ...(projectId && {
    updates: {
      url: `https://u.expo.dev/${projectId}`,
      // The app looks for updates by itself. Expo does so only if the app fails to start.
      checkAutomatically: 'ON_ERROR_RECOVERY',
    },
  }),
  // Builds take only updates of their own version, as newer code may need what they lack. Builds of long ago have the
  // bare version, such as "2.2.0".
  runtimeVersion: `tavrel-${config.version}`,
  ios: { ...config.ios, privacyManifests: { NSPrivacyCollectedDataTypes: COLLECTED } },
  android: { ...config.android, googleServicesFile: process.env.GOOGLE_SERVICES_FILE },
  plugins: [
    ...(config.plugins ?? []),
    [
      'react-native-maps',
      {
        iosGoogleMapsApiKey: process.env.IOS_MAPS_KEY,
        androidGoogleMapsApiKey: process.env.ANDROID_MAPS_KEY,
      },
    ],
    [
      '@stripe/stripe-react-native',
      {
        merchantIdentifier: process.env.EXPO_PUBLIC_WALLET_MERCHANT_ID ?? [],
        enableGooglePay: true,
        // Through Swift's package manager, this package needs dynamic frameworks. But the app links its pods
        // statically.
        disableSPM: true,
      },
    ],
    withoutCardIssuing,
    withBackgroundStart,
    // Uploads the source maps of each build, so that crashes name lines of our code. Without a token, the upload would
    // make the build fail.
    ...(process.env.SENTRY_AUTH_TOKEN
      ? [
          [
            '@sentry/react-native',
            { organization: process.env.SENTRY_ORG, project: process.env.SENTRY_PROJECT },
          ],
        ]
      : []),
  ],
});
