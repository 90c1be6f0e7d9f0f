import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { transformWithOxc } from 'vite';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// No test may depend on the machine. This zone is far from our businesses' zones, and off the full hour. So a test
// fails if code takes the phone's time for the business's.
process.env.TZ = 'America/St_Johns';
process.env.LC_ALL = 'en_US.UTF-8';
delete process.env.PORT;
// Each test file starts a process, which finds its packages compiled here.
process.env.NODE_COMPILE_CACHE = at('./node_modules/.cache/node');

const browserFiles = readdirSync(at('./src'), { recursive: true, encoding: 'utf8' })
  .filter((path) => path.includes('.web.'))
  .sort()
  .join();

/** Runs the app's code as in a browser. */
const app = {
  extends: true as const,
  define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"' },
  plugins: [
    {
      name: 'icons with JSX in plain .js files',
      enforce: 'pre',
      transform: (code, id) =>
        /vector-icons.*\.js$/.test(id) ? transformWithOxc(code, id, { lang: 'jsx' }) : null,
    },
    {
      // Buttons learn what a press does, and whether they are off, a moment after they are drawn. Tests press at once.
      name: 'buttons work as soon as they are drawn',
      transform: (code, id) =>
        id.includes('react-native-web/dist/modules/usePressEvents/')
          ? code.replaceAll('useEffect', 'useLayoutEffect')
          : null,
    },
    {
      // A cached module remembers the files that it imports. When an `index.web.ts` is added beside an `index.ts`, it
      // would still import the old file, while `vi.mock` replaces the new one.
      name: 'a new file for the browser renews the module cache',
      configureVitest: ({ defineCacheKeyGenerator }) => defineCacheKeyGenerator(() => browserFiles),
    },
  ],
  resolve: {
    extensions: '.web.tsx .web.ts .web.jsx .web.js .mjs .js .mts .ts .jsx .tsx .json'.split(' '),
    mainFields: ['browser', 'module', 'main'],
    alias: [
      { find: /^@(?=\/)/, replacement: at('./src') },
      { find: /^react-native$/, replacement: 'react-native-web' },
      { find: /^\.{1,2}\/Expo\.fx$/, replacement: at('./tests/support/empty.ts') },
      { find: /^\.\/ModalAnimation$/, replacement: at('./tests/support/modal-animation.tsx') },
    ],
  },
} satisfies TestProjectInlineConfiguration;
const inline = [/react-native/, /@react-navigation/, /expo/, /abort-controller/];

export default defineConfig({
  logLevel: 'error', // else hundreds of source-map warnings
  // Gives tests all texts of the app, not only those of the clients' pages.
  resolve: { alias: { './catalog/ofSite': at('./src/i18n/catalog/ofApp.ts') } },
  test: {
    globalSetup: './tests/support/globalSetup.ts',
    // Several clients are normal here: each sign-in makes a new one, and so does the backend under test.
    onConsoleLog: (text) => !text.includes('Multiple GoTrueClient instances'),
    fsModuleCache: true,
    globals: true,
    // Only ends tests that hang: a slow or busy machine must not fail any.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    setupFiles: './tests/support/patience.ts',
    projects: [
      {
        // Starts several times faster than with a DOM.
        ...app,
        test: {
          name: 'rules',
          include: ['src/**/*.test.ts', 'tests/histories/*.test.ts'],
          server: { deps: { inline } },
        },
      },
      {
        ...app,
        test: {
          name: 'screens',
          include: ['src/**/*.test.tsx', 'tests/histories/*.test.tsx'],
          environment: './tests/support/dom.ts',
          setupFiles: './tests/support/screens.ts',
          server: { deps: { inline } },
        },
      },
      {
        extends: true,
        test: {
          name: 'backend',
          include: ['local/**/*.test.ts', 'supabase/**/*.test.ts'],
          // The backend's modules keep no state. So the test files share them, and start three times faster.
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: './e2e/support/globalSetup.ts',
          // Each journey drives a browser, which needs a core of its own. Without it, the browser misreads swipes and
          // taps.
          sequence: { groupOrder: 1 },
          maxWorkers: '50%',
          testTimeout: 240_000,
          expect: { poll: { timeout: 30_000 } },
          isolate: false,
        },
      },
    ],
  },
});
