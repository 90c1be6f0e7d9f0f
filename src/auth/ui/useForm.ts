import { useState } from 'react';

/** The fields of a form, and what went wrong with what was last sent. Typing clears that. */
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
