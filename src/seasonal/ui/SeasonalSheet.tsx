import { useContext, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import type { AutoPayState, SeasonalAgreement } from '../types';
import { SheetBody } from './sheet/SheetBody';

interface Props {
  visible: boolean;
  agreement: SeasonalAgreement | null;
  autoPay?: AutoPayState;
  onClose: () => void;
  /** The agreement must be read again. */
  onChanged: () => void;
  onBookFirstVisit: (agreement: SeasonalAgreement) => void;
  /** Not on the client's own page. */
  onOpenClient?: (clientId: string) => void;
  /** Offered after the client has cancelled a contract. */
  onPauseAutoPay?: () => Promise<void>;
}

/** One seasonal agreement: what was agreed, its visits, bills and contracts, and what can be done with it. */
export function SeasonalSheet({ visible, agreement, ...props }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const shown = useLatest(agreement);
  const title = t('seasonals.sheetTitle');
  return (
    <ModalLayer visible={visible} animationType="slide" aria-label={title} onRequestClose={props.onClose}>
      <View style={[styles.page, { paddingTop: insets?.top }]}>
        <View style={styles.header}>
          <CloseButton label={t('common.close')} onPress={props.onClose} />
          <Text role="heading" style={styles.title}>
            {title}
          </Text>
        </View>
        <ScrollView
          contentContainerStyle={[styles.body, { paddingBottom: (insets?.bottom ?? 0) + Spacing.xl }]}
        >
          {shown ? <SheetBody key={shown.key} agreement={shown} {...props} /> : null}
        </ScrollView>
      </View>
    </ModalLayer>
  );
}

/** The host drops the agreement as it closes the sheet, which is still seen on its way out. */
function useLatest(agreement: SeasonalAgreement | null): SeasonalAgreement | null {
  const [latest, setLatest] = useState(agreement);
  if (agreement && agreement !== latest) setLatest(agreement);
  return agreement ?? latest;
}

export type SheetProps = Omit<Props, 'visible' | 'agreement'> & { agreement: SeasonalAgreement };

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCanvas },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.sm,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    title: { ...textStyles(colors).title, flex: 1 },
    body: { gap: Spacing.lg, padding: Spacing.md },
  });
