import { useEffect, useState } from 'react';
import { animateNextLayout } from '@/platform/motion';
import { matchingSettings } from './search';

const PAUSE_MS = 300;

/** What is typed into the search, and which settings it finds once the user pauses. */
export function useSettingsSearch() {
  const [typed, setTyped] = useState('');
  const [query, setQuery] = useState('');

  useEffect(() => {
    if (typed === query) return;
    const timer = setTimeout(() => {
      animateNextLayout();
      setQuery(typed);
    }, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [typed, query]);

  function search(text: string): void {
    setTyped(text);
    if (!text.trim()) setQuery(text);
  }
  return { typed, search, matches: matchingSettings(query) };
}
