import { ActivityIndicator, Image, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { StepPage } from './StepPage';

interface Props {
  /** The URI of a new receipt's picture. */
  receiptUri: string | null;
  /** The picture is being read. */
  extracting: boolean;
  /** An empty text removes the picture. */
  onCapture: (uri: string) => void;
  /** Goes on, with or without a picture. */
  onSkip: () => void;
  onCamera: () => Promise<string | null>;
  onGallery: () => Promise<string | null>;
}

export function StepReceipt({ receiptUri, extracting, onCapture, onSkip, onCamera, onGallery }: Props) {
  const texts = useTextStyles();
  const { primary, border } = useTheme();

  async function captureFrom(source: () => Promise<string | null>): Promise<void> {
    const uri = await source();
    if (uri) onCapture(uri);
  }

  if (!receiptUri) {
    return (
      <StepPage title={t('expenses.gotReceipt')} hint={t('expenses.snapPhotoHint')}>
        <Button
          label={t('expenses.takePhoto')}
          icon="camera-outline"
          onPress={() => void captureFrom(onCamera)}
        />
        <Button
          variant="quiet"
          label={t('expenses.chooseFromGallery')}
          icon="images-outline"
          onPress={() => void captureFrom(onGallery)}
        />
        <LinkButton label={t('expenses.noReceiptManual')} onPress={onSkip} style={styles.link} />
      </StepPage>
    );
  }
  return (
    <StepPage title={t(extracting ? 'expenses.readingReceipt' : 'expenses.receiptCaptured')}>
      <Image
        source={{ uri: receiptUri }}
        resizeMode="cover"
        style={[styles.preview, { borderColor: border }]}
      />
      {extracting ? (
        <View style={styles.reading}>
          <ActivityIndicator size="large" color={primary} />
          <Text role="status" style={texts.quiet}>
            {t('expenses.extractingDetails')}
          </Text>
        </View>
      ) : (
        <>
          {/* Without this button, a user who comes back here could only go on by dropping the picture. */}
          <Button label={t('common.next')} icon="arrow-forward" onPress={onSkip} />
          <Button variant="quiet" label={t('alerts.retakePhoto')} onPress={() => onCapture('')} />
        </>
      )}
    </StepPage>
  );
}

const styles = StyleSheet.create({
  link: { alignSelf: 'center' },
  preview: { width: '100%', height: 200, borderWidth: 1, borderRadius: Radius.md },
  reading: { alignItems: 'center', gap: Spacing.md, paddingVertical: Spacing.md },
});
