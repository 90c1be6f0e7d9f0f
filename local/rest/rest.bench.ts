import { test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { aClient } from '../../tests/support/records.ts';

const backend = freshBackend();

test('reading 500 clients', async ({ bench }) => {
  await backend.insert(
    'clients',
    Array.from({ length: 500 }, () => aClient()),
  );
  const { db } = backend.regions.AU;
  const app = await backend.clientFor('owner');
  await bench.compare(
    bench('the bare query', () => db.query('select json_agg(clients) from clients')),
    bench('through the client, with row security', () => app.from('clients').select().throwOnError()),
  );
});
