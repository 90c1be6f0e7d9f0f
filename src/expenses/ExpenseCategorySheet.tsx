import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import { ExpenseCategoryList } from './editor/ExpenseCategoryList';

interface Props {
  visible: boolean;
  /** Of the business. */
  country: string | null;
  /** The key of the expense's category. */
  selected: string | null;
  /** Which expense it is. */
  subtitle?: string | null;
  /** Null for none. */
  onPick: (key: string | null) => void;
  onClose: () => void;
}

export const ExpenseCategorySheet = ({ visible, country, selected, subtitle, onPick, onClose }: Props) => (
  <PageSheet
    visible={visible}
    title={t('expenses.changeCategoryTitle')}
    subtitle={subtitle}
    onClose={onClose}
  >
    <ExpenseCategoryList
      country={country}
      selected={selected}
      onSelect={onPick}
      onSelectUncategorised={() => onPick(null)}
      uncategorisedSelected={!selected}
    />
  </PageSheet>
);
