import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { PageSheet } from '@/app/ui/PageSheet';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { SeasonalAgreement } from '../../types';
import { SheetBody } from './sheet/SheetBody';

interface Props {
  visible: boolean;
  agreement: SeasonalAgreement | null;
  onClose: () => void;
  /** Called when the agreement must be reloaded. */
  onChanged: () => void;
  onBookFirstVisit: (agreement: SeasonalAgreement) => void;
  /** Not on the client's own page. */
  onOpenClient?: (clientId: string) => void;
  /** Offered after a signed contract was cancelled. */
  onPauseAutoPay?: () => Promise<void>;
}

/** One seasonal agreement: what was agreed, its visits, bills and contracts, and what can be done with it. */
export function SeasonalSheet({ visible, agreement, ...props }: Props) {
  const shown = useLatest(agreement);
  return (
    <PageSheet isFullScreen visible={visible} title={t('seasonals.sheetTitle')} onClose={props.onClose}>
      <ScrollView contentContainerStyle={styles.body}>
        {shown ? <SheetBody key={shown.key} agreement={shown} {...props} /> : null}
      </ScrollView>
    </PageSheet>
  );
}

/** The host drops the agreement on closing, while the sheet still slides out. */
function useLatest(agreement: SeasonalAgreement | null): SeasonalAgreement | null {
  const [latest, setLatest] = useState(agreement);
  if (agreement && agreement !== latest) setLatest(agreement);
  return agreement ?? latest;
}

export type SheetProps = Omit<Props, 'visible' | 'agreement'> & { agreement: SeasonalAgreement };

const styles = StyleSheet.create({ body: { gap: Spacing.lg, padding: Spacing.md } });
