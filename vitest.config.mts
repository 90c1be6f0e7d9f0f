import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  logLevel: 'error', // else hundreds of source-map warnings
  test: {
    globalSetup: './tests/support/globalSetup.ts',
    fsModuleCache: true,
    projects: [
      {
        // Rules and screens, drawn by the browser's side of React Native.
        extends: true,
        define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"' },
        resolve: {
          extensions: [
            '.web.tsx',
            '.web.ts',
            '.web.jsx',
            '.web.js',
            '.mjs',
            '.js',
            '.mts',
            '.ts',
            '.jsx',
            '.tsx',
            '.json',
          ],
          mainFields: ['browser', 'module', 'main'],
          alias: [
            { find: /^@(?=\/)/, replacement: at('./src') },
            { find: /^react-native$/, replacement: 'react-native-web' },
            {
              find: /^@react-native\/assets-registry\/registry$/,
              replacement: 'react-native-web/dist/modules/AssetRegistry',
            },
            { find: /^\.{1,2}\/Expo\.fx$/, replacement: at('./tests/support/empty.ts') },
            { find: /^\.\/ModalAnimation$/, replacement: at('./tests/support/modal-animation.tsx') },
          ],
        },
        test: {
          name: 'app',
          include: ['src/**/*.test.{ts,tsx}'],
          environment: './tests/support/dom.ts',
          globals: true,
          pool: 'threads',
          server: { deps: { inline: [/react-native/, /@react-navigation/, /expo/, /abort-controller/] } },
        },
      },
      {
        extends: true,
        test: {
          name: 'backend',
          include: ['local/**/*.test.ts', 'supabase/**/*.test.ts'],
          globals: true,
          pool: 'threads',
        },
      },
      {
        extends: true,
        test: { name: 'journeys', include: ['e2e/**/*.test.ts'], globals: true, testTimeout: 60_000 },
      },
    ],
  },
});
