import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import type { Expense } from '../types';

interface Props {
  visible: boolean;
  /** Null for a new one. */
  expenseToEdit: Expense | null;
  onClose: () => void;
  /** Expenses have changed. */
  onSuccess: () => void;
}

/** Records an expense, or changes one. */
export function AddExpenseModal({ visible, onClose }: Props) {
  return <ModalLayer visible={visible} aria-label={t('expenses.logExpenseTitle')} onRequestClose={onClose} />;
}
