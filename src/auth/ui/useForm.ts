import { useState } from 'react';

/** The fields of a form, and why it was last refused. Typing clears the refusal. */
export function useForm<Fields extends object>(empty: Fields) {
  const [fields, setFields] = useState(empty);
  const [failure, setFailure] = useState<string | null>(null);
  return {
    fields,
    failure,
    setFailure,
    setFields,
    type(change: Partial<Fields>) {
      setFields((typed) => ({ ...typed, ...change }));
      setFailure(null);
    },
  };
}

export type Form<Fields extends object> = ReturnType<typeof useForm<Fields>>;
