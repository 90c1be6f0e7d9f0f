import { inspect } from 'node:util';
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { answerRequest, bodyOf } from './answer.ts';

test('the key in a URL that could not be reached stays out of the log', async () => {
  const log = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const cause = new Error(
    'error sending request for url (https://roads.example/v1?mode=drive&apiKey=SECRET)',
  );
  const unreachable = () => Promise.reject(new TypeError('fetch failed', { cause }));
  const response = await answerRequest(unreachable, new Request('https://example.com'), () => undefined);
  expect(response.status).toBe(500);
  expect(inspect(log.mock.calls)).toContain('https://roads.example/v1');
  expect(inspect(log.mock.calls)).not.toContain('SECRET');
});

test('a body is capped by its bytes, however it is cut into chunks', async () => {
  const bytes = new TextEncoder().encode('"ñandú"');
  const byteByByte = () => new Response(new Blob([...bytes].map((byte) => Uint8Array.of(byte))).stream());
  expect(await bodyOf(byteByByte(), z.string(), 9)).toBe('ñandú');
  await expect(bodyOf(byteByByte(), z.string(), 8)).rejects.toThrow('too_large');
  await expect(bodyOf(Response.json('x'.repeat(300_000)), z.string())).rejects.toThrow('too_large');
});
