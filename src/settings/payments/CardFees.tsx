import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { AuSurchargeNote } from '@/clients/form/AuSurchargeNote';
import { t } from '@/i18n/messages';
import { noSurcharge } from '../../../supabase/functions/_shared/fees/surcharge';
import type { FormProps } from '../ui/fields';
import { absorbCardFees, applyFeesToAll } from './fees';

interface Props extends FormProps {
  userId: string | null;
}

/** Who pays the card fee: the clients or the business. */
export function CardFees({ profile, setProfile, userId }: Props) {
  const texts = useTextStyles();
  const [isBusy, whileBusy] = useBusy();
  const { country, default_pass_fees: passes } = profile;
  if (noSurcharge(country)) {
    return (
      <View style={styles.part}>
        <Text style={texts.label}>{t('settings.defaultToPassingFees')}</Text>
        <AuSurchargeNote country={country} />
      </View>
    );
  }

  function turn(default_pass_fees: boolean): void {
    if (default_pass_fees || !userId) setProfile((old) => ({ ...old, default_pass_fees }));
    else void whileBusy(() => absorbCardFees(userId, setProfile));
  }

  return (
    <View style={styles.part}>
      <SwitchRow
        title={t('settings.defaultToPassingFees')}
        hint={t(passes ? 'settings.passFeesOnNewClients' : 'settings.absorbFeesToggleBody')}
        value={passes}
        disabled={isBusy}
        onChange={turn}
      />
      <AuSurchargeNote country={country} />
      {userId ? (
        <LinkButton
          label={t('settings.applyToAllExistingClients')}
          disabled={isBusy}
          onPress={() => void whileBusy(() => applyFeesToAll(userId, passes))}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ part: { gap: Spacing.sm } });
