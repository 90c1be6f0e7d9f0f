import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useLoad } from '@/app/ui/useLoad';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { getCachedBusinessId, getCachedTzid, setCachedTzid } from '@/core/identity';
import { getDeviceTimezone } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { mileageTz } from '../../../../supabase/functions/_shared/zone';
import { saveZone } from '../day/zoneData';

interface Props {
  /**
   * Called after the business's zone was changed to the phone's. Pass it only for the owner: without it, the change
   * isn't offered.
   */
  onChanged?: () => unknown;
}

/**
 * If the phone is in another time zone, says that the times are the business's. Once closed, it stays closed for these
 * two zones.
 */
export function TimezoneBanner({ onChanged }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [businessZone, phoneZone] = [getCachedTzid(), getDeviceTimezone()];
  const isWanted = !!businessZone && businessZone !== phoneZone;
  const key = `tz_banner_dismissed:${businessZone}>${phoneZone}`;
  const [dismissedKey, setDismissedKey] = useState<string>();
  const { data: isNew } = useLoad(
    async () => isWanted && (await storage.get(key).catch(() => null)) !== '1',
    [isWanted, key],
  );

  function dismiss(): void {
    setDismissedKey(key);
    storage.set(key, '1').catch(() => {});
  }

  async function takePhoneZone(): Promise<void> {
    const businessId = getCachedBusinessId();
    const city = { city: cityOf(phoneZone) };
    const isAgreed = await confirmDialog({
      title: t('home.useCityTimeTitle', city),
      message: t('home.useCityTimeBody', city),
      confirmText: t('home.useCityTime', city),
    });
    if (!isAgreed || !businessId) return;
    try {
      await saveZone(businessId, phoneZone);
      setCachedTzid(phoneZone);
      onChanged?.();
    } catch (failure) {
      toastError(humanizeDbError(failure));
    }
  }

  if (!isWanted || !isNew || dismissedKey === key) return null;
  return (
    <View style={styles.banner}>
      <Icon name="location-outline" size={16} color={styles.text.color} />
      <View style={styles.words}>
        <Text style={styles.text}>{t('home.showingCitySchedule', { city: cityOf(businessZone) })}</Text>
        {onChanged && mileageTz(phoneZone) ? (
          <LinkButton label={t('home.useCityTime', { city: cityOf(phoneZone) })} onPress={takePhoneZone} />
        ) : null}
      </View>
      <IconButton
        icon="close"
        size={18}
        color={styles.text.color}
        label={t('common.close')}
        hitSlop={8}
        onPress={dismiss}
        style={styles.close}
      />
    </View>
  );
}

const cityOf = (zone: string): string => zone.split('/').at(-1)?.replaceAll('_', ' ') || zone;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingLeft: Spacing.md,
      backgroundColor: colors.infoBg,
    },
    // Large text wraps to a second line, so that the close button stays on the screen.
    words: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.sm },
    text: { flex: 1, minWidth: 120, ...boldText(14), color: colors.primaryDark },
    close: { minHeight: 36 },
  });
