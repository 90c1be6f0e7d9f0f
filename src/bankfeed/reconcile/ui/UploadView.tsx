import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { Fold } from '../../live/ui/Fold';
import type { ReconcileFlow } from '../useReconcileFlow';

interface Props {
  flow: ReconcileFlow;
  csvOnly: boolean;
}

export function UploadView({ flow, csvOnly }: Props) {
  const { currency, pickAndUpload, takePhoto, choosePhoto } = flow;
  const [isExpanded, setIsExpanded] = useState(false);
  const styles = useThemedStyles(makeStyles);
  return (
    <ScrollView contentContainerStyle={styles.page}>
      <View style={styles.head}>
        <Icon name="document-text-outline" size={48} color={styles.heading.color} />
        <Text role="heading" style={styles.heading}>
          {t('invoices.reconcileUploadTitle')}
        </Text>
        <Text style={styles.intro}>
          {t(csvOnly ? 'phase7.csvOnlyExplanation' : 'invoices.reconcileUploadIntro')}
        </Text>
      </View>
      <View style={styles.box}>
        <Text style={styles.text}>
          {currency
            ? t('invoices.reconcileAccountCurrency', { currency })
            : t('invoices.reconcileAccountCurrencyAny')}
        </Text>
        <Text style={styles.text}>
          {t(csvOnly ? 'phase7.csvOnlyExplanation' : 'invoices.reconcileFileTypesNote')}
        </Text>
        {csvOnly ? null : <Text style={styles.text}>{t('invoices.reconcileAiReadNote')}</Text>}
        <Text style={styles.strong}>{t('invoices.reconcileConfirmNote')}</Text>
      </View>
      <Button
        label={t('invoices.reconcileUploadButton')}
        icon="cloud-upload-outline"
        onPress={() => void pickAndUpload()}
      />
      {csvOnly ? null : (
        <>
          <Button
            variant="quiet"
            label={t('invoices.reconcileTakePhoto')}
            icon="camera-outline"
            onPress={() => void takePhoto()}
          />
          <Button
            variant="quiet"
            label={t('invoices.reconcileChoosePhoto')}
            icon="image-outline"
            onPress={() => void choosePhoto()}
          />
        </>
      )}
      <Fold
        label={t('invoices.reconcileDataDetails')}
        isOpen={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
      >
        <Text style={styles.text}>
          {t('invoices.reconcileUploadBody')}
          {'\n\n'}
          {t('invoices.reconcileFileNotStored')}
        </Text>
      </Fold>
    </ScrollView>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  return StyleSheet.create({
    page: { gap: Spacing.md, padding: Spacing.md },
    head: { alignItems: 'center', gap: Spacing.sm },
    heading: { ...texts.heading, textAlign: 'center' },
    intro: { ...texts.quiet, textAlign: 'center' },
    box: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    text: texts.hint,
    strong: texts.label,
  });
};
