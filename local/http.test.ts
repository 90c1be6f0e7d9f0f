import { expect, test } from 'vitest';
import { useBackend } from '../tests/support/backend.ts';
import { serve } from './http.ts';

const backend = useBackend();

test('only the hosts of this machine are answered', async () => {
  const server = await serve(backend.hosts, 0);
  try {
    const { status } = await fetch(`http://127.0.0.1:${server.port}/rest/v1/clients`);
    expect(status).toBe(421);
  } finally {
    await server.close();
  }
});
