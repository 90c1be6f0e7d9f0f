import { useCallback, useState } from 'react';

/** Goes up each time the wizard is shown, and whenever `key` changes while it is shown. Hiding leaves it as it is. */
export function useShowCount(visible: boolean, key = ''): number {
  const shownKey = visible ? key : null;
  const [last, setLast] = useState({ shownKey, count: 0 });
  if (last.shownKey === shownKey) return last.count;
  const count = last.count + (visible ? 1 : 0);
  setLast({ shownKey, count });
  return count;
}

export type Change<State> = (fields: Partial<State> | ((before: State) => Partial<State>)) => void;

/**
 * State that is back at `initial` in the very render in which `key` changes. A `change` from before that does
 * nothing, so late answers for one invoice can't show up in the next.
 */
export function useResettingState<State extends object>(
  key: string | number,
  initial: State,
): [State, Change<State>] {
  const [held, setHeld] = useState({ key, state: initial });
  if (held.key !== key) setHeld({ key, state: initial });

  const change = useCallback<Change<State>>(
    (fields) =>
      setHeld((before) => {
        if (before.key !== key) return before;
        const changed = typeof fields === 'function' ? fields(before.state) : fields;
        return { key, state: { ...before.state, ...changed } };
      }),
    [key],
  );
  return [held.key === key ? held.state : initial, change];
}
