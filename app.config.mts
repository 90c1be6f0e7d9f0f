import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ConfigContext } from 'expo/config';
import { type ConfigPlugin, withDangerousMod } from 'expo/config-plugins';

const projectId = process.env.EXPO_PUBLIC_PUSH_PROJECT_ID;

const NO_CARD_ISSUING = '-dontwarn com.stripe.android.pushProvisioning.**';

/**
 * Android's release builds remove unused code, and fail when a class is missing that a package names. The card
 * processor's package names some of a library that only apps need which issue cards.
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

/**
 * `app.json`, and what comes from the build's settings: the Expo project, the maps' keys, Android's push file, Apple
 * Pay's merchant id and the account of the crash reporter.
 */
export default ({ config }: ConfigContext) => ({
  ...config,
  ...(projectId && {
    extra: { eas: { projectId } },
    updates: {
      url: `https://u.expo.dev/${projectId}`,
      // The app checks by itself, unless it doesn't come up.
      checkAutomatically: 'ON_ERROR_RECOVERY',
    },
  }),
  // Newer code may need what an older build lacks. Not the bare version: "2.2.0" stands for builds of long ago.
  runtimeVersion: `tavrel-${config.version}`,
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
        // Through Swift's package manager it needs dynamic frameworks, and this app links its pods statically.
        disableSPM: true,
      },
    ],
    withoutCardIssuing,
    // Uploads the source maps of each build, so that crashes name lines of our code. Without its token the upload
    // would end the build.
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
