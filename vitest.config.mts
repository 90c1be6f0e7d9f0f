import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { transformWithOxc } from 'vite';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// No test may depend on the machine. The zone is far from those of our businesses and off the full hour,
// so that a phone's time taken for the business's shows; `setClock` moves the phone.
process.env.TZ = 'America/St_Johns';
process.env.LC_ALL = 'en_US.UTF-8';
delete process.env.PORT;
// Each test file starts a process: so it finds its packages compiled.
process.env.NODE_COMPILE_CACHE = at('./node_modules/.cache/node');

const browserFiles = readdirSync(at('./src'), { recursive: true, encoding: 'utf8' })
  .filter((path) => path.includes('.web.'))
  .sort()
  .join();

/** The browser's side of React Native. */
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
      // A cached module keeps the files that its imports led to. With a new `index.web.ts` beside an `index.ts`
      // it would go on importing the old one, while `vi.mock` replaces the new one.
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
  // Tests find all texts, as the app does.
  resolve: { alias: { './catalog/ofSite': at('./src/i18n/catalog/ofApp.ts') } },
  test: {
    globalSetup: './tests/support/globalSetup.ts',
    // Each sign-in replaces the app's client, and the backend under test has clients of its own.
    onConsoleLog: (text) => !text.includes('Multiple GoTrueClient instances'),
    fsModuleCache: true,
    globals: true,
    // For what hangs. A slow or busy machine shall fail no test.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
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
          // Its modules keep no state, so files share them: each starts three times faster.
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: './e2e/support/globalSetup.ts',
          // Each drives a browser, which needs a core too: a starved one misreads swipes and taps.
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
