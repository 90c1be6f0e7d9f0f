import { RetryRow } from '@/app/ui/RetryRow';
import { t } from '@/i18n/messages';

interface Props {
  /** Only signing in again helps. */
  isUnjoined: boolean;
  onRetry: () => void;
  onSignIn: () => void;
}

/** Says that one region's data is missing, with a button to load it. */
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
