const { readdirSync, readFileSync } = require('node:fs');
const { getSentryExpoConfig } = require('@sentry/react-native/metro');

const config = getSentryExpoConfig(__dirname);

// Each module runs when it is first used. What has to run at the start is named in `src/root/App.tsx`.
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
});

config.resolver.resolveRequest = (context, name, platform) => {
  // Zod's messages in fifty languages, which no user reads
  if (name === '../locales/index.js' && context.originModulePath.includes('/node_modules/zod/')) {
    return { type: 'empty' };
  }
  // A package of gestures asks for sources, beside the compiled code that a browser runs already.
  const path = platform === 'web' ? name.replace('reanimated/src/', 'reanimated/lib/module/') : name;
  return context.resolveRequest(context, path, platform);
};

// Most packages ask that their licence comes with each copy. The settings show them.
const { customSerializer } = config.serializer;
config.serializer.customSerializer = (entry, modulesBefore, graph, options) => {
  const list = graph.dependencies.get(`${__dirname}/src/settings/rows/licences.ts`);
  for (const { data } of list?.output ?? []) {
    data.code = data.code.replace(/(['"])LICENCES OF THE BUNDLE\1/, () => JSON.stringify(licencesOf(graph)));
  }
  return customSerializer(entry, modulesBefore, graph, options);
};

function licencesOf(graph) {
  const paths = [...graph.dependencies.keys()].join('\n');
  const folders = new Set(paths.match(/^.*\/node_modules\/(@[^/]+\/)?[^/]+/gm));
  const packagesByText = new Map();
  for (const folder of [...folders].sort()) {
    const { name, license, repository } = require(`${folder}/package.json`);
    const files = readdirSync(folder).filter((file) => /^licen[cs]e/i.test(file));
    const texts = files.map((file) => readFileSync(`${folder}/${file}`, 'utf8').trim());
    // Their lines end where a wide editor's do.
    const paragraphs = texts
      .join('\n\n')
      .split(/\n\s*\n/)
      .map((lines) => lines.replace(/\s+/g, ' '));
    const text = paragraphs.join('\n\n') || `${license}, ${repository?.url}`;
    packagesByText.set(text, new Set([...(packagesByText.get(text) ?? []), name]));
  }
  return Array.from(packagesByText, ([text, packages]) => ({ packages: [...packages].join(', '), text }));
}

module.exports = config;
