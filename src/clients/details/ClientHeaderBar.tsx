import { AppHeader } from '@/app/header/AppHeader';
import { chooseDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';

interface Props {
  clientName: string;
  /** Missing, like `onArchive`, if the user may not change the client. */
  onEdit?: () => void;
  onArchive?: () => void;
  onBack: () => void;
}

export function ClientHeaderBar({ clientName, onEdit, onArchive, onBack }: Props) {
  async function showOptions(): Promise<void> {
    const chosen = await chooseDialog({
      title: clientName,
      items: [
        { label: t('phase5.editDetails'), icon: 'create-outline' },
        { label: t('client.archiveClient'), icon: 'archive-outline', destructive: true },
      ],
    });
    if (chosen !== null) [onEdit, onArchive][chosen]?.();
  }

  return (
    <AppHeader
      title={clientName || t('client.details')}
      showBack
      onBack={onBack}
      {...(onEdit && {
        rightIcon: 'ellipsis-horizontal',
        rightLabel: t('phase5.moreOptions'),
        onRightPress: () => void showOptions(),
      })}
    />
  );
}
