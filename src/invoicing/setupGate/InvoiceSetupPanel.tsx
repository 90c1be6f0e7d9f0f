import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import type { Row } from '@/core/database';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { TaxDetailsForm } from './TaxDetailsForm';

export interface SetupRequest {
  profile: Row<'profiles'> | null;
  owner: boolean;
  loading: boolean;
  failed: boolean;
}

interface Props {
  request: SetupRequest;
  onRetry: () => void;
  onCancel: () => void;
  onComplete: (saved: Row<'profiles'>) => void;
}

export function InvoiceSetupPanel({ request, onRetry, onCancel, onComplete }: Props) {
  const { profile, owner, loading, failed } = request;
  useLanguage();
  const texts = useTextStyles();
  const [isSaving, whileSaving] = useBusy();

  function body() {
    if (loading) return <Loading />;
    if (failed) return <LoadFailed message={t('firstRun.taxLoadError')} onRetry={onRetry} />;
    if (profile && owner) {
      return (
        <TaxDetailsForm
          business={profile}
          isSaving={isSaving}
          whileSaving={whileSaving}
          onSaved={onComplete}
        />
      );
    }
    return (
      <>
        <Text style={texts.body}>{t('firstRun.taxOwnerRequired')}</Text>
        <Button label={t('common.retry')} onPress={onRetry} />
      </>
    );
  }

  return (
    <View style={styles.panel}>
      {/* Hidden until the check succeeds: it runs before every invoice, not only the first. */}
      {loading || failed ? null : (
        <Text role="heading" style={texts.heading}>
          {t('firstRun.taxTitle')}
        </Text>
      )}
      {body()}
      <Button variant="quiet" label={t('common.cancel')} disabled={isSaving} onPress={onCancel} />
    </View>
  );
}

const styles = StyleSheet.create({ panel: { gap: Spacing.md } });
