import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import { ExpenseCategoryList } from './editor/ExpenseCategoryList';

interface Props {
  visible: boolean;
  country: string | null;
  /** The key of the expense's category. */
  selected: string | null;
  /** The expense's vendor or description. */
  subtitle?: string | null;
  /** Null removes the category. */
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
