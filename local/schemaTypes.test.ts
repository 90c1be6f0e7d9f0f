import { expect, test } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { schemaTypes } from './schemaTypes.ts';

const backend = freshBackend();

test('the types of the database are up to date', async () => {
  await expect(
    await schemaTypes(backend.regions.AU.db),
    'supabase/functions/_shared/database.ts is older than supabase/migrations. Run: npx vitest run local/schemaTypes.test.ts -u',
  ).toMatchFileSnapshot('../supabase/functions/_shared/database.ts');
});
