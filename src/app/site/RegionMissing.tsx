import { RetryRow } from '@/app/ui/RetryRow';
import { t } from '@/i18n/messages';

interface Props {
  /** The region doesn't know the session, so its data loads only after a new sign-in. */
  isUnjoined: boolean;
  onRetry: () => void;
  onSignIn: () => void;
}

export const RegionMissing = ({ isUnjoined, onRetry, onSignIn }: Props) =>
  isUnjoined ? (
    <RetryRow
      message={t('siteSignIn.partUnjoined')}
      action={t('siteSignIn.signInAgain')}
      onRetry={onSignIn}
    />
  ) : (
    <RetryRow message={t('siteSignIn.partMissing')} onRetry={onRetry} />
  );
