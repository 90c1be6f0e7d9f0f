import { EmptyState } from '@/app/ui/EmptyState';
import { t } from '@/i18n/messages';

interface Props {
  clientId: string;
  /** The list is read again whenever this changes. */
  refreshKey?: number;
}

/** What was sent to a client, and their replies. Always empty for now: messages aren't read yet. */
export const ClientMessageHistory = (_props: Props) => <EmptyState text={t('phase6.noMessages')} />;
