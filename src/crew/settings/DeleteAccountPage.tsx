import { MemberPage } from '@/app/site/MemberPage';
import { isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import { DeleteAccountRow as DeleteBusinessRow } from '@/settings/deletion/DeleteAccountRow';
import { DeleteAccountRow } from './DeleteAccountRow';

/** Users who have removed the phone app delete their account here. `DeletionGuide` links to it. */
export const DeleteAccountPage = () => (
  <MemberPage title={t('settings.deleteAccountTitle')}>
    {isOwner() ? <DeleteBusinessRow /> : <DeleteAccountRow />}
  </MemberPage>
);
