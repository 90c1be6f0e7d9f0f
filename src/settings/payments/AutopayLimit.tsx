import { Text } from 'react-native';
import { Field } from '@/app/ui/Field';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { type FormProps, Labelled } from '../ui/fields';
import { boundedLimit, typedLimit } from './autopayLimitText';

/** The most that AutoPay may charge at a time, for clients who set it up from now on. */
export function AutopayLimit({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  const symbol = getCurrencySymbol(profile.country);
  const limit = profile.default_autopay_limit;
  const change = (default_autopay_limit: string) => setProfile((old) => ({ ...old, default_autopay_limit }));

  function leave(): void {
    const bounded = boundedLimit(limit);
    if (bounded !== limit) change(bounded);
  }

  return (
    <Labelled label={t('settings.autopayLimit')}>
      <Text style={texts.hint}>{t('settings.autopayLimitBody')}</Text>
      <Field
        label={t('settings.autopayLimit')}
        before={symbol}
        placeholder="200"
        inputMode="decimal"
        maxLength={7}
        value={limit}
        onChangeText={(text) => change(typedLimit(text))}
        onBlur={leave}
      />
      <Text style={texts.hint}>
        {t('settings.autopayLimitRange', { symbol, min: '50', max: '10,000', low: '150', high: '250' })}
      </Text>
      <Text style={texts.hint}>{t('settings.autopayLimitAppliesNote')}</Text>
    </Labelled>
  );
}
