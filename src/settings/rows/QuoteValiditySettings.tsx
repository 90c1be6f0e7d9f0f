import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { QuoteValidityChips } from '@/invoicing/delivery/QuoteValidityChips';
import { t } from '@/i18n/messages';
import { normalizeValidDays, type QuoteValidityChoice } from '@/invoicing/quotes/quoteValidity';

interface Props {
  /** Null: quotes don't expire. */
  value: number | null;
  /** Returns why it failed, in words, or null. */
  onSave: (days: number | null) => Promise<string | null>;
}

export function QuoteValiditySettings({ value, onSave }: Props) {
  const texts = useTextStyles();
  const [isSaving, whileSaving] = useBusy();
  const [tapped, setTapped] = useState<QuoteValidityChoice>('none');
  const [message, setMessage] = useState('');
  const shown = isSaving ? tapped : (value ?? 'none');

  const choose = (choice: QuoteValidityChoice) =>
    whileSaving(async () => {
      setTapped(choice);
      setMessage('');
      setMessage((await onSave(normalizeValidDays(choice))) ?? t('quoteExpiry.settingSaved'));
    });

  return (
    <View style={styles.setting}>
      <QuoteValidityChips
        title={t('quoteExpiry.settingTitle')}
        testIDPrefix="settings-quote-valid"
        value={shown}
        onChange={(choice) => void (choice !== shown && choose(choice))}
      />
      <Text style={texts.hint}>{t('quoteExpiry.settingHint')}</Text>
      {message ? (
        <Text role="status" style={texts.hint}>
          {message}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ setting: { gap: Spacing.sm } });
