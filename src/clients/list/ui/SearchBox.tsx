import { useEffect, useState } from 'react';
import { SearchField } from '@/app/ui/SearchField';
import { t } from '@/i18n/messages';

const PAUSE_MS = 300;

/** Calls `onSearch` only when the typing pauses, so that each keystroke renders only the box. */
export function SearchBox({ onSearch }: { onSearch: (query: string) => void }) {
  const [text, setText] = useState('');

  useEffect(() => {
    const timer = setTimeout(() => onSearch(text.trim()), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, onSearch]);

  return (
    <SearchField label={t('clients.search')} clearLabel={t('common.close')} value={text} onChange={setText} />
  );
}
