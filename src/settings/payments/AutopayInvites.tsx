import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { ProfileForm } from '../types';
import { autopayLimitOf } from './autopayLimitText';
import { offerInvites } from './invites';
import { fetchWithoutAutopay } from './invitesData';

interface Props {
  profile: ProfileForm;
  userId: string | null;
}

/** Invites clients without active AutoPay to set it up. */
export function AutopayInvites({ profile, userId }: Props) {
  const texts = useTextStyles();
  const [isReading, whileReading] = useBusy();

  const handleBatchAutopay = () =>
    whileReading(async () => {
      if (!userId) return;
      try {
        const clients = await fetchWithoutAutopay(getCachedBusinessId() ?? userId);
        // Not awaited: only the read keeps the button busy.
        void offerInvites(clients, autopayLimitOf(profile));
      } catch {
        toastError(t('settings.autopayFetchFailed'));
      }
    });

  return (
    <View style={styles.part}>
      <Text style={texts.label}>{t('settings.autopaySendInvitesTitle')}</Text>
      <Text style={texts.hint}>{t('settings.autopayInviteEmailBody')}</Text>
      <Button
        variant="quiet"
        icon="mail-outline"
        label={t('settings.sendAutopayEmails')}
        busy={isReading}
        onPress={() => void handleBatchAutopay()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ part: { gap: Spacing.sm } });
