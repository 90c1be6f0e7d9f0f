import { useCallback, useState } from 'react';

/**
 * Returns the `value` as it was when the wizard opened or `key` last changed, with a new `id` each time. Pass null
 * while the wizard is hidden: the last result then stays.
 */
export function useValueWhenShown<Value>(value: Value | null, key = ''): { id: number; value: Value | null } {
  const shownKey = value === null ? null : key;
  const [last, setLast] = useState({ shownKey, shown: { id: 0, value } });
  if (last.shownKey === shownKey) return last.shown;
  const shown = value === null ? last.shown : { id: last.shown.id + 1, value };
  setLast({ shownKey, shown });
  return shown;
}

export type FieldsChange<State> = (fields: Partial<State> | ((before: State) => Partial<State>)) => void;

/**
 * State that returns to `initial` in the same render in which `key` changes. Changes for an earlier `key` are ignored,
 * so late answers for one invoice can't show up in the next.
 */
export function useResettingState<State extends object>(
  key: string | number,
  initial: State,
): [State, FieldsChange<State>] {
  const [held, setHeld] = useState({ key, state: initial });
  if (held.key !== key) setHeld({ key, state: initial });

  const change = useCallback<FieldsChange<State>>(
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
