import type { RuleTester } from 'oxlint/plugins-dev';

const IGNORED = ['flexGrow', 'flexShrink', 'flexBasis'];

/**
 * Phones take 0 for the basis of a row's only part that grows and shrinks. Browsers don't, so nobody would notice there.
 */
const basis: Parameters<RuleTester['run']>[1] = {
  create: ({ report }) => ({
    ObjectExpression(node) {
      const names = node.properties.map((part) => ('key' in part && 'name' in part.key ? part.key.name : ''));
      if (!IGNORED.every((name) => names.includes(name))) return;
      report({ node, message: 'Phones never wrap by this `flexBasis`: write `flex: 1` and a `minWidth`.' });
    },
  }),
};

export default { meta: { name: 'phone-styles' }, rules: { basis } };
