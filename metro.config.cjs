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

module.exports = config;
