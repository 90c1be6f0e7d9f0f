// Runs our modules when they are first used, as `metro.config.cjs` does on phones. So tests fail if something needs a
// module that is only imported, such as a task that the phone starts the app for.
const { transformSync } = require('@babel/core');
const { inlineRequiresPlugin } = require('metro-transform-plugins');

const isOwn = (path) => !/[\\/](node_modules|tests)[\\/]/.test(path);

module.exports = {
  createTransformer([babelJest, options]) {
    const transformer = require(babelJest).createTransformer(options);
    return {
      ...transformer,
      process(source, path, ...rest) {
        const { code, map } = transformer.process(source, path, ...rest);
        if (!isOwn(path)) return { code, map };
        return transformSync(code, {
          babelrc: false,
          configFile: false,
          compact: false,
          inputSourceMap: map,
          sourceMaps: true,
          plugins: [[inlineRequiresPlugin, {}]],
        });
      },
      getCacheKey: (...args) => `lazy ${transformer.getCacheKey(...args)}`,
    };
  },
};
