import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useLoad } from './useLoad';

/** Each load waits until the test answers it by its index. */
function loads() {
  const begun: PromiseWithResolvers<string>[] = [];
  const begin = (_client: string) => {
    begun.push(Promise.withResolvers());
    return begun.at(-1)!.promise;
  };
  const { result, rerender } = renderHook(({ client }) => useLoad(() => begin(client), [client]), {
    initialProps: { client: 'ada' },
  });
  const seen = () => [result.current.data, result.current.failure];
  const answer = async (place: number, data: string) => {
    await act(async () => begun[place]!.resolve(data));
    return seen();
  };
  const fail = async (place: number, message: string) => {
    await act(async () => begun[place]!.reject(new Error(message)));
    return seen();
  };
  return { result, seen, answer, fail, rerender, reload: () => act(() => void result.current.reload()) };
}

test('a failed refresh leaves the last good data, until one succeeds', async () => {
  const { seen, answer, fail, reload } = loads();
  expect(seen()).toEqual([undefined, '']);
  expect(await fail(0, 'The gate is shut')).toEqual([undefined, 'The gate is shut']);
  reload();
  expect(seen()).toEqual([undefined, '']);
  expect(await answer(1, 'hedge')).toEqual(['hedge', '']);
  reload();
  expect(await fail(2, 'The gate is shut')).toEqual(['hedge', 'The gate is shut']);
  reload();
  expect(await answer(3, 'lawn')).toEqual(['lawn', '']);
});

test('only the newest answer counts, and nobody sees what was loaded for another', async () => {
  const { seen, answer, fail, reload, rerender } = loads();
  reload();
  expect(await answer(1, 'new')).toEqual(['new', '']);
  expect(await answer(0, 'old')).toEqual(['new', '']);

  reload();
  rerender({ client: 'ben' });
  expect(seen()).toEqual([undefined, '']);
  expect(await fail(2, "Ada's")).toEqual([undefined, '']);
  expect(await answer(3, "Ben's")).toEqual(["Ben's", '']);
});

test('the latest answer outlasts a change of whose data it is, and a failure', async () => {
  const { result, answer, fail, rerender } = loads();
  await answer(0, 'hedge');
  rerender({ client: 'bo' });
  await fail(1, 'The gate is shut');
  expect(result.current).toMatchObject({ data: undefined, latest: 'hedge' });
});

test('a `reload` from before a change loads what is shown by now', async () => {
  const { result, answer, rerender } = loads();
  const { reload } = result.current;
  rerender({ client: 'ben' });
  await answer(1, "Ben's");
  act(() => void reload());
  expect(await answer(2, "Ben's new")).toEqual(["Ben's new", '']);
});

test('`isLoading` is true until the newest load has ended', async () => {
  const { result, answer, fail, reload, rerender } = loads();
  const isLoading = () => result.current.isLoading;
  expect(isLoading()).toBe(true);
  await answer(0, 'hedge');
  expect(isLoading()).toBe(false);
  reload();
  expect(isLoading()).toBe(true);
  rerender({ client: 'bo' });
  await answer(1, 'lawn');
  expect(isLoading()).toBe(true);
  await fail(2, 'The gate is shut');
  expect(isLoading()).toBe(false);
});
