import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createClient } from '@supabase/supabase-js';
import { expect, onTestFinished, test } from 'vitest';
import { fetchLogo } from './logo.ts';

test('a picture that arrives only in part is left out', async () => {
  const storage = createServer((_request, response) => response.writeHead(200).write('half a picture'));
  await new Promise<void>((ready) => storage.listen(0, ready));
  onTestFinished(() => storage.closeAllConnections());
  onTestFinished(() => void storage.close());
  const client = createClient(`http://localhost:${(storage.address() as AddressInfo).port}`, 'key');
  expect(await fetchLogo(client, { id: 'b1', logo_url: 'https://x.example/logos/b1/logo.jpg' })).toBeNull();
});
