const { readdirSync, readFileSync } = require('node:fs');
const { getSentryExpoConfig } = require('@sentry/react-native/metro');

const config = getSentryExpoConfig(__dirname);

// Each module runs when it is first used. What has to run at the start is named in `src/root/App.tsx`.
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
});

config.resolver.resolveRequest = (context, name, platform) => {
  // Leaves out Zod's messages in fifty languages, which no user reads.
  if (name === '../locales/index.js' && context.originModulePath.includes('/node_modules/zod/')) {
    return { type: 'empty' };
  }
  // The gestures' package imports Reanimated's sources, though the compiled code is in the bundle already.
  const path = platform === 'web' ? name.replace('reanimated/src/', 'reanimated/lib/module/') : name;
  return context.resolveRequest(context, path, platform);
};

/** These packages lack the text of their licence. Another package by the same makers has it. */
const SAME_LICENCE = [
  [/^(@react-native\/|metro-runtime$)/, 'react-native'],
  [/^expo-updates$/, 'expo'],
];

const nameOf = (folder) => folder.split('/node_modules/').at(-1);

/** Joins the lines of a paragraph: phones wrap them by themselves. */
const licenceIn = (folder) =>
  readdirSync(folder)
    .filter((file) => /^(licen[cs]e|notice)/i.test(file))
    .map((file) => readFileSync(`${folder}/${file}`, 'utf8').trim())
    .join('\n\n')
    .replace(/(?<=.{50})\n(?=\S)/g, ' ');

/** The licences of all packages that these files belong to, each text once. */
function licencesOf(files) {
  const folders = files.flatMap((file) => /^.*\/node_modules\/(@[^/]+\/)?[^/]+(?=\/)/.exec(file)?.[0] ?? []);
  const packages = new Map();
  for (const folder of [...new Set(folders)].sort((a, b) => nameOf(a).localeCompare(nameOf(b)))) {
    const name = nameOf(folder);
    const same = SAME_LICENCE.find(([names]) => names.test(name));
    const text = licenceIn(folder) || (same && licenceIn(`${__dirname}/node_modules/${same[1]}`));
    if (!text)
      throw new Error(`${name} has no text of its licence: metro.config.cjs must say whose it shares.`);
    packages.set(text, (packages.get(text) ?? new Set()).add(name));
  }
  return [...packages].map(([text, names]) => ({ packages: [...names].join(', '), text }));
}

// The app shows the licences of the packages in its bundle. Only this step knows them.
const { customSerializer } = config.serializer;
config.serializer.customSerializer = (entry, preModules, graph, options) => {
  const list = graph.dependencies.get(`${__dirname}/src/settings/legal/licences.ts`);
  if (list) {
    const files = [...preModules.map(({ path }) => path), ...graph.dependencies.keys()];
    const { data } = list.output[0];
    // Replaces the empty list once, though a build can come here again for its source map.
    data.code = data.code.replace(/(?<==\s*)\[\]/, () => JSON.stringify(licencesOf(files)));
  }
  return customSerializer(entry, preModules, graph, options);
};

module.exports = config;
