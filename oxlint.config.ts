import { defineConfig } from 'oxlint';

/** The floors of `src/`, from the top. A folder imports only from the floors below its own, except types. */
const FLOORS = [
  'root',
  'clients/list',
  'clients/map crew onboarding',
  'clients/details settings',
  'run seasonal/screen',
  'payments expenses',
  'booking bulk closure tax',
  'seasonal jobs/editor mileage',
  'jobs/fields run/cards help',
  'invoicing hours auth bankfeed utils/mileage',
  'messaging timer',
  'clients scheduling',
  'jobs',
  'app',
  'app/ui',
  'core i18n',
  'platform',
];
const EXCEPTIONS = [
  ['core', 'i18n'],
  ['i18n', 'core'],
  // The job timer and the mileage recorder share the phone's fences.
  ['timer/fences', 'utils/mileage'],
];

/** Node, browsers and the types have these, so no test would notice that the phones' engine lacks them. */
const NOT_ON_PHONES = [
  ...['formatRange', 'formatRangeToParts', 'getOrInsert', 'getOrInsertComputed'].map((property) => ({
    property,
  })),
  { object: 'Array', property: 'fromAsync' },
  { object: 'RegExp', property: 'escape' },
  ...[
    'DisplayNames',
    'DurationFormat',
    'ListFormat',
    'Locale',
    'PluralRules',
    'RelativeTimeFormat',
    'Segmenter',
  ].map((property) => ({ object: 'Intl', property })),
].map((name) => ({ ...name, message: 'Phones lack it.' }));

const TESTS_ONLY = {
  group: ['**/../local/**', '**/../tests/**'],
  allowTypeImports: true,
  message: 'Only tests import local/ or tests/.',
};
const QUERIES = {
  group: ['**/backend/state'],
  importNames: ['getClient', 'findBackendClient'],
  message: "Hooks and components don't query: call a function of the feature's ...Data.ts.",
};

const TESTS = ['**/*.test.*', '**/*.bench.*'];

export default defineConfig({
  jsPlugins: ['./local/floors.ts', './local/phoneStyles.ts'],
  plugins: ['typescript', 'react', 'import', 'unicorn', 'oxc'],
  categories: { correctness: 'error' },
  rules: {
    'import/no-cycle': 'error',
    'phone-styles/basis': 'error',
    'react/rules-of-hooks': 'error',
    'react/exhaustive-deps': ['error', { additionalHooks: '^use(Screen)?Load$' }],
    'react/immutability': 'off',
    'typescript/no-floating-promises': ['error', { checkThenables: true }],
    'typescript/no-misused-promises': ['error', { checksVoidReturn: { attributes: false } }],
    'typescript/switch-exhaustiveness-check': 'error',
  },
  overrides: [
    {
      files: ['src/**', 'supabase/functions/_shared/**'],
      excludeFiles: ['**/*.test.*'],
      rules: {
        'no-restricted-properties': [
          'error',
          { property: 'toSorted', message: 'Phones lack it: write [...list].sort().' },
          { object: 'Object', property: 'groupBy', message: 'Older browsers lack it: use Map.groupBy.' },
          ...NOT_ON_PHONES,
        ],
      },
    },
    {
      files: ['src/*/**'],
      excludeFiles: TESTS,
      rules: {
        'floors/below': ['error', FLOORS, EXCEPTIONS],
        'no-restricted-imports': ['error', { patterns: [TESTS_ONLY] }],
      },
    },
    {
      files: ['src/**/*.tsx', 'src/**/use[A-Z]*.ts'],
      excludeFiles: TESTS,
      // Replaces the rule above.
      rules: { 'no-restricted-imports': ['error', { patterns: [TESTS_ONLY, QUERIES] }] },
    },
  ],
  ignorePatterns: ['dist', '.local', 'test-results'],
});
