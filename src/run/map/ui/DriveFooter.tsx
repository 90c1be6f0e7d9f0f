import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { Colors, Spacing } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { ROUTE_BLUE, ROUTE_RED } from '../itinerary';
import type { RunMap } from '../useRunMap';

export const DriveLegend = ({ hasLocks }: { hasLocks: boolean }) => (
  <View style={styles.legend}>
    <View style={styles.keys}>
      <View style={styles.key}>
        <View style={[styles.swatch, { backgroundColor: ROUTE_BLUE }]} />
        <Text style={styles.text}>{t('runMap.drive')}</Text>
      </View>
      {hasLocks && (
        <View style={styles.key}>
          <View style={[styles.swatch, { backgroundColor: ROUTE_RED }]} />
          <Icon name="lock-closed" size={12} color={ROUTE_RED} />
          <Text style={styles.text}>{t('runMap.afterLock')}</Text>
        </View>
      )}
    </View>
    <Text style={styles.attribution}>Geoapify · © OpenStreetMap</Text>
  </View>
);

interface NoDriveProps {
  run: RunMap;
  routeIncomplete: boolean;
  hasHome: boolean;
}

export function NoDrive(props: NoDriveProps) {
  const reason = t(reasonKey(props));
  if (props.run.route?.status === 'unavailable') {
    return <RetryRow message={reason} onRetry={props.run.retry} />;
  }
  return (
    <View style={styles.noDrive}>
      <Text style={styles.text}>{reason}</Text>
    </View>
  );
}

function reasonKey({ run, routeIncomplete, hasHome }: NoDriveProps): TextKey {
  if (routeIncomplete) return 'runMap.missingStops';
  if (!hasHome) return 'runMap.noHome';
  if (run.loading) return 'runMap.loading';
  return run.route?.status === 'disabled' ? 'runMap.pinsOnly' : 'runMap.unavailable';
}

/** Both footers are equally high, so that the map keeps its size when the roads arrive. */
const footer = { minHeight: 48, paddingHorizontal: 12 };

const styles = StyleSheet.create({
  legend: { ...footer, justifyContent: 'center', gap: 2, paddingVertical: Spacing.xs },
  keys: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  key: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
  swatch: { width: 14, height: 4, borderRadius: 2 },
  text: { fontSize: 13, lineHeight: 17, color: Colors.textPrimary },
  attribution: { fontSize: 10, color: Colors.textSecondary },
  noDrive: { ...footer, justifyContent: 'center', paddingVertical: Spacing.xs },
});
