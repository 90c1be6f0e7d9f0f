import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  defaultText: string;
  requireSignature: boolean;
  /** Returns why it failed, in words, or null. */
  onSave: (text: string, requireSignature: boolean) => Promise<string | null>;
}

export function QuoteTermsSettings({ defaultText, requireSignature, onSave }: Props) {
  useLanguage();
  const texts = useTextStyles();
  const [edited, setEdited] = useState<{ text?: string; isSigned?: boolean }>({});
  const [message, setMessage] = useState('');
  const [isSaving, whileSaving] = useBusy();
  const { text = defaultText, isSigned = requireSignature } = edited;

  const save = () =>
    whileSaving(async () => {
      const failure = await onSave(text, isSigned);
      setMessage(failure ?? t('phase4.termsSaved'));
      if (!failure) setEdited({});
    });

  return (
    <View style={styles.setting}>
      <Text style={texts.label}>{t('phase4.quoteTermsTitle')}</Text>
      <Text style={texts.hint}>{t('phase4.quoteTermsHint')}</Text>
      <Field
        label={t('phase4.quoteTermsTitle')}
        placeholder={t('phase4.quoteTermsPlaceholder')}
        lines={5}
        autoCorrect
        editable={!isSaving}
        value={text}
        onChangeText={(typed) => setEdited({ ...edited, text: typed })}
      />
      <SwitchRow
        title={t('phase4.quoteSignatureSetting')}
        value={isSigned}
        disabled={isSaving}
        onChange={(isOn) => setEdited({ ...edited, isSigned: isOn })}
      />
      {message ? (
        <Text role="status" style={texts.hint}>
          {message}
        </Text>
      ) : null}
      <Button label={t('common.save')} busy={isSaving} onPress={() => void save()} />
    </View>
  );
}

const styles = StyleSheet.create({ setting: { gap: Spacing.sm } });
