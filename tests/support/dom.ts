import { builtinEnvironments, type Environment } from 'vitest/runtime';

const NETWORK =
  'fetch Request Response Headers FormData Blob File URL URLSearchParams ' +
  'AbortController AbortSignal ReadableStream WritableStream TransformStream';

/**
 * The test DOM, but with Node's own network classes: the backend runs in the same thread as the screens
 * under test, and the test DOM's classes would neither reach it nor serve it. It has no locks of its own.
 */
export default {
  ...builtinEnvironments['happy-dom'],
  name: 'dom',
  async setup(global, options) {
    const own = NETWORK.split(' ').map(
      (name) => [name, Object.getOwnPropertyDescriptor(global, name)!] as const,
    );
    const { locks } = navigator;
    await builtinEnvironments['happy-dom'].setup(global, options);
    for (const [name, descriptor] of own) Object.defineProperty(global, name, descriptor);
    Object.defineProperty(global.navigator, 'locks', { value: locks });
    // The process ends with its test file. What runs until then still finds the DOM.
    return { teardown() {} };
  },
} satisfies Environment;
