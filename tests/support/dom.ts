import { builtinEnvironments, type Environment } from 'vitest/runtime';

const NETWORK =
  'fetch Request Response Headers FormData Blob File URL URLSearchParams ' +
  'AbortController AbortSignal ReadableStream WritableStream TransformStream';

/**
 * The test DOM, with Node's own network classes and locks. The backend runs in the same thread as the screens, and the
 * test DOM's classes would neither reach it nor serve it.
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
    // Keeps the DOM, as code may run until the process ends with its test file.
    return { teardown() {} };
  },
} satisfies Environment;
