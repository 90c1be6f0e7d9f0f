import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { WorkCardStatusBadge } from '@/run/cards/cardFrame';
import type { SheetProps } from '../SeasonalSheet';
import { STAGE_COLOR, stageLabel } from '../stages';
import { ActionsPanel } from './ActionsPanel';
import { Bills } from './Bills';
import { Documents } from './Documents';
import { Panel } from './Panel';
import { StageBanner } from './StageBanner';
import { Terms } from './Terms';
import { useOfferValidity } from './useOfferValidity';
import { Visits } from './Visits';

/** Remounts for each agreement. */
export function SheetBody(props: SheetProps) {
  const { agreement } = props;
  const { client, workAt, notes, planId } = agreement;
  const styles = useThemedStyles(makeStyles);
  const validity = useOfferValidity(agreement);
  return (
    <>
      <View style={styles.head}>
        <View style={styles.identity}>
          <Text numberOfLines={2} style={styles.name}>
            {client?.name || t('quotes.unknownClient')}
          </Text>
          <Text style={styles.work}>
            {[agreement.serviceType, workAt || client?.address_text].filter(Boolean).join(' · ')}
          </Text>
        </View>
        <View>
          <WorkCardStatusBadge label={stageLabel(agreement.stage)} color={STAGE_COLOR[agreement.stage]} />
        </View>
      </View>
      <StageBanner
        agreement={agreement}
        validity={validity}
        onBookFirstVisit={() => props.onBookFirstVisit(agreement)}
      />
      <Terms agreement={agreement} />
      {notes ? (
        <Panel title={t('seasonals.scope')}>
          <Text style={styles.notes}>{notes}</Text>
        </Panel>
      ) : null}
      {planId ? <Visits agreement={agreement} /> : null}
      <Bills agreement={agreement} />
      <Documents {...props} />
      <ActionsPanel {...props} validity={validity} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    head: { flexDirection: 'row', alignItems: 'flex-start', gap: Spacing.sm },
    identity: { flex: 1, gap: 2 },
    name: textStyles(colors).heading,
    work: textStyles(colors).quiet,
    notes: textStyles(colors).body,
  });
