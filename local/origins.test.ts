import { expect, test } from 'vitest';
import { allowOwnPages } from './origins.ts';

const ask = async (origin?: string, method = 'POST') => {
  let wasServed = false;
  const service = allowOwnPages(async () => {
    wasServed = true;
    return Response.json([], { headers: { 'content-range': '*/0' } });
  });
  const { headers } = await service(
    new Request('http://localhost:4601/', { method, headers: origin ? { origin } : {} }),
  );
  return { wasServed, mayRead: headers.get('access-control-allow-origin') === origin, headers };
};

test.each(['http://localhost:4600', 'http://localhost:8081', 'http://outside.localhost:4600'])(
  'a page of %s may read answers',
  async (origin) => {
    expect(await ask(origin)).toMatchObject({ wasServed: true, mayRead: true });
    const { headers } = await ask(origin, 'OPTIONS');
    expect(headers.get('access-control-allow-headers')).toContain('authorization');
    expect(headers.get('access-control-allow-methods')).toContain('PATCH');
  },
);

test.each(['https://evil.example', 'http://localhost.evil.example', 'null'])(
  'a request from a page of %s is not served',
  async (origin) => {
    expect(await ask(origin)).toMatchObject({ wasServed: false, mayRead: false });
  },
);

test('an app on a phone, which names no origin, is served', async () => {
  expect(await ask()).toMatchObject({ wasServed: true });
});
