import { MemberPageFrame } from '@/app/site/MemberPageFrame';
import { isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import { DeleteAccountRow as DeleteBusinessRow } from '@/settings/deletion/DeleteAccountRow';
import { DeleteSignInRow } from './DeleteSignInRow';

/** Users who have removed the phone app delete their account here. `DeletionGuide` links to it. */
export const DeleteAccountPage = () => (
  <MemberPageFrame title={t('settings.deleteAccountTitle')}>
    {isOwner() ? <DeleteBusinessRow /> : <DeleteSignInRow />}
  </MemberPageFrame>
);
