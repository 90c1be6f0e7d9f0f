import { useContext, useState } from 'react';
import {
  ActivityIndicator,
  Image,
  ScrollView,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { IconButton } from '@/app/ui/IconButton';
import { textStyles } from '@/app/ui/textStyles';
import { Colors, Radius, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';

interface Props {
  visible: boolean;
  /** Pass either `imageUrl` or `text`. */
  imageUrl: string | null;
  text: string | null;
  onClose: () => void;
}

/** A stored receipt over the whole screen: a picture, or the text of an e-mail. */
export function ReceiptViewer({ visible, imageUrl, text, onClose }: Props) {
  const { top, bottom } = useContext(SafeAreaInsetsContext) ?? { top: 0, bottom: 0 };
  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="fade"
      aria-label={t('phaseB1.viewReceipt')}
      onRequestClose={onClose}
    >
      <View style={[styles.backdrop, { paddingTop: top, paddingBottom: bottom + Spacing.md }]}>
        <IconButton
          icon="close-circle"
          size={36}
          color={Colors.white}
          label={t('common.close')}
          onPress={onClose}
          style={styles.close}
        />
        {text === null ? null : (
          <View style={styles.card}>
            <Text role="heading" style={styles.title}>
              {t('expenses.emailedReceiptTitle')}
            </Text>
            <ScrollView>
              <Text selectable style={styles.text}>
                {text}
              </Text>
            </ScrollView>
          </View>
        )}
        {imageUrl ? <Picture key={imageUrl} url={imageUrl} /> : null}
      </View>
    </ModalLayer>
  );
}

function Picture({ url }: { url: string }) {
  const { width, height } = useWindowDimensions();
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading');
  return (
    <View style={styles.place}>
      {state === 'failed' ? (
        <Text role="alert" style={styles.failure}>
          {t('expenses.openReceiptFailed')}
        </Text>
      ) : (
        <Image
          source={{ uri: url }}
          alt={t('phaseB1.viewReceipt')}
          resizeMode="contain"
          onLoad={() => setState('shown')}
          onError={() => setState('failed')}
          style={{ width: width * 0.9, height: height * 0.8 }}
        />
      )}
      {state === 'loading' ? (
        <ActivityIndicator
          aria-label={t('common.loading')}
          size="large"
          color={Colors.white}
          style={StyleSheet.absoluteFill}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, paddingHorizontal: Spacing.md, backgroundColor: 'rgba(0, 0, 0, 0.9)' },
  close: { alignSelf: 'flex-end' },
  card: {
    flexShrink: 1,
    gap: Spacing.sm,
    padding: Spacing.md,
    borderRadius: Radius.md,
    backgroundColor: Colors.white,
  },
  title: textStyles(Colors).title,
  text: textStyles(Colors).body,
  place: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  failure: { ...textStyles(Colors).body, textAlign: 'center', color: Colors.white },
});
