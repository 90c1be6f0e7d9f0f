import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';

const backend = freshBackend();

test.each(['gmail-sender/status', 'microsoft-sender/status'])(
  '%s tells staff that no mailbox is connected',
  async (name) => {
    expect(await callFunction(backend, 'office', name, {})).toMatchObject({
      success: true,
      connected: false,
    });
    expect(await callFunction(backend, 'crew', name, {})).toMatchObject({ success: false });
  },
);
