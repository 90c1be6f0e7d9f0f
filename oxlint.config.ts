import { readdirSync } from 'node:fs';
import { defineConfig } from 'oxlint';

/** The floors of `src/`, from the top. But for types, a folder imports only from the floors below its own. */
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
].map((floor) => floor.split(' '));
const FOLDERS = FLOORS.flat();
const EXCEPTIONS = new Map([
  ['core', 'i18n'],
  ['i18n', 'core'],
  // The job timer and the mileage recorder share the phone's fences.
  ['timer/fences', 'utils/mileage'],
]);

/** Editors may start lint in another folder. */
const pathOf = (path: string) => new URL(path, import.meta.url);
const isWithin = (path: string, folder: string) => path.startsWith(`${folder}/`);
const withoutFloor = readdirSync(pathOf('src')).filter(
  (name) => !name.includes('.') && !FOLDERS.some((folder) => folder === name || isWithin(folder, name)),
);
if (withoutFloor.length) throw new Error(`Give src/${withoutFloor.join()} a floor in oxlint.config.ts.`);

/** What the files of a folder may not import. */
function notBelow(from: string) {
  const own = FOLDERS.includes(from) ? from : from.split('/')[0]!;
  const height = FLOORS.findIndex((floor) => floor.includes(own));
  const closed = FLOORS.slice(0, height + 1)
    .flat()
    .filter((folder) => folder !== own && EXCEPTIONS.get(from) !== folder);
  // Some folders are on a lower floor than the folder that holds them: `run/cards` is below `run`.
  const open = FOLDERS.filter(
    (folder) => !closed.includes(folder) && closed.some((up) => isWithin(folder, up)),
  );
  const rule = {
    allowTypeImports: true,
    message: 'It is on no floor below this one: see FLOORS in oxlint.config.ts.',
  };
  return [
    {
      group: [...closed.map((folder) => `@/${folder}/**`), ...open.map((folder) => `!@/${folder}/**`)],
      ...rule,
    },
    { regex: relativeTo(closed, own, open), ...rule },
  ];
}

/** Lint can't resolve relative paths. This pattern forbids those whose first name is that of a forbidden folder. */
function relativeTo(closed: string[], own: string, open: string[]): string {
  const parent = own.split('/').slice(0, -1).join('/');
  const beside = closed.includes(parent)
    ? readdirSync(pathOf(`src/${parent}`)).map((name) => `${parent}/${name.replace(/\..*/, '')}`)
    : closed.filter((folder) => parent && isWithin(folder, parent));
  const within = readdirSync(pathOf(`src/${own}`), { recursive: true, encoding: 'utf8' });
  const elsewhere = [...closed.filter((folder) => !folder.includes('/')), ...beside]
    .filter((folder) => folder !== own && !open.includes(folder))
    .map((folder) => folder.split('/').pop()!)
    .filter((name) => !within.some((path) => path.split('/').includes(name)));
  const inside = closed.filter((folder) => isWithin(folder, own)).map((folder) => folder.split('/').pop()!);
  return String.raw`^((\.\./)+(${elsewhere.join('|')})|\.{1,2}/(\.\./)*(${inside.join('|')}))(/|$)`;
}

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

/** Of several overrides that fit a file, the last one's `no-restricted-imports` counts alone. */
const imports = (files: string[], patterns: object[]) => ({
  files,
  excludeFiles: ['**/*.test.*', '**/*.bench.*'],
  rules: { 'no-restricted-imports': ['error', { patterns: [TESTS_ONLY, ...patterns] }] as never },
});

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
    // The last of the overrides that fit a file counts: that of the innermost folder.
    ...[...FOLDERS, ...EXCEPTIONS.keys()]
      .sort((a, b) => a.split('/').length - b.split('/').length)
      .flatMap((folder) => [
        imports([`src/${folder}/**`], notBelow(folder)),
        imports([`src/${folder}/**/*.tsx`, `src/${folder}/**/use[A-Z]*.ts`], [...notBelow(folder), QUERIES]),
      ]),
  ],
  ignorePatterns: ['dist', '.local', 'test-results'],
});
