import { readdirSync } from 'node:fs';
import { defineConfig } from 'oxlint';

// Of several overrides that fit a file, the last one's `no-restricted-imports` counts alone. So each floor of `src/`
// names all that it may not import.

const NOT_IN_APP = ['**/*.test.*', '**/*.bench.*'];

const ROOT_AND_TESTS = {
  group: ['@/root/**', '**/../root/**', '**/../local/**', '**/../tests/**'],
  allowTypeImports: true,
  message: 'Only index.ts imports root/, and only tests import local/ or tests/.',
};
const QUERIES = {
  group: ['**/backend/state'],
  importNames: ['getClient', 'findClient'],
  message: "Hooks and components don't query: call a function of the feature's ...Data.ts.",
};

/** Lets these folders import, of all that begins with "@/", only what is in the others. */
const allBut = (folders: string[], message: string) => ({
  group: ['@/*/**', ...folders.map((folder) => `!@/${folder}/**`)],
  allowTypeImports: true,
  message,
});
/** The same for relative paths, of which lint sees only where they lead. */
const noneAbove = (...folders: string[]) => {
  const inSrc = readdirSync(new URL('src', import.meta.url));
  const others = inSrc.filter((name) => !name.includes('.') && !['root', ...folders].includes(name));
  return {
    regex: String.raw`^(\.\./)+(${others.join('|')})/`,
    allowTypeImports: true,
    message: 'Imports point down, by a relative path too.',
  };
};

const floor = (files: string[], ...patterns: object[]) => ({
  files,
  excludeFiles: NOT_IN_APP,
  rules: { 'no-restricted-imports': ['error', { patterns: [ROOT_AND_TESTS, ...patterns] }] as never },
});
/** The same, with hooks and components that don't query. */
const floorWithViews = (folders: string[], ...patterns: object[]) => [
  floor(
    folders.map((folder) => `${folder}/**`),
    ...patterns,
  ),
  floor(
    folders.flatMap((folder) => [`${folder}/**/*.tsx`, `${folder}/**/use[A-Z]*.ts`]),
    ...patterns,
    QUERIES,
  ),
];

export default defineConfig({
  plugins: ['typescript', 'react', 'import', 'unicorn', 'oxc'],
  categories: { correctness: 'error' },
  rules: {
    'import/no-cycle': 'error',
    'react/rules-of-hooks': 'error',
    'react/exhaustive-deps': ['error', { additionalHooks: '^useLoad$' }],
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
          { object: 'Object', property: 'groupBy', message: 'Phones lack it.' },
          { object: 'Array', property: 'fromAsync', message: 'Phones lack it.' },
        ],
      },
    },
    ...floorWithViews(['src']),
    ...floorWithViews(['src/jobs', 'src/scheduling'], {
      group: ['@/run/**', '@/booking/**', '**/../run/**', '**/../booking/**'],
      allowTypeImports: true,
      message: 'jobs/ and scheduling/ lie under the screens that show them.',
    }),
    ...floorWithViews(
      ['src/app/ui'],
      allBut(['app/ui', 'core', 'i18n', 'platform'], 'The kit knows core/, i18n/ and platform/ alone.'),
      {
        group: ['../**', '!**/supabase/**'],
        allowTypeImports: true,
        message: "Begin it with @/, or lint can't see where it leads.",
      },
    ),
    floor(
      ['src/core/**', 'src/i18n/**'],
      allBut(
        ['core', 'i18n', 'platform'],
        'They know each other and platform/ alone: let the feature register itself.',
      ),
      noneAbove('core', 'i18n', 'platform'),
    ),
    floor(
      ['src/platform/**'],
      allBut(['platform'], 'platform/ knows nothing of ours.'),
      noneAbove('platform'),
    ),
  ],
  ignorePatterns: ['dist', '.local', 'test-results'],
});
