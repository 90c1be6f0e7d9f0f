import { useState } from 'react';

/** The same object for as long as its content is the same. For plain data that a caller builds at each render. */
export function useSameValue<Value>(value: Value): Value {
  const content = JSON.stringify(value);
  const [kept, setKept] = useState({ content, value });
  if (kept.content === content) return kept.value;
  setKept({ content, value });
  return value;
}
