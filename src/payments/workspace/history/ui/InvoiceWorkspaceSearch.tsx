import { SearchField } from '@/app/ui/SearchField';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  search: string;
  onSearch: (search: string) => void;
}

export function InvoiceWorkspaceSearch({ search, onSearch }: Props) {
  useLanguage();
  return (
    <SearchField
      label={t('invoices.search')}
      clearLabel={t('invoices.clearSearch')}
      value={search}
      onChange={onSearch}
    />
  );
}
