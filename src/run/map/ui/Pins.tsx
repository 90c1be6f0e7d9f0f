import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Colors } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { MapPin } from '@/platform/map';
import type { StopPin } from '../drawing';
import type { MapPoint } from '@/scheduling/mapPoint';
import { ROUTE_RED } from '../itinerary';

export function StopMarker({ marker, number, lockTime, color, description, zIndex }: StopPin) {
  const label = [marker.label, description].filter(Boolean).join('. ');
  return (
    <MapPin at={marker} label={label} title={marker.label} description={description} zIndex={zIndex}>
      <View style={[styles.pin, marker.done && styles.done]}>
        {lockTime && (
          <View style={styles.badge}>
            <Icon name="lock-closed" size={11} color={ROUTE_RED} />
            <Text allowFontScaling={false} style={styles.time}>
              {lockTime}
            </Text>
          </View>
        )}
        <View style={[styles.head, marker.done && styles.doneHead, { backgroundColor: color }]}>
          {marker.done ? (
            <Icon name="checkmark" size={15} color={Colors.white} />
          ) : (
            <StopNumber number={number} />
          )}
        </View>
        <View style={[styles.tip, { borderTopColor: color }]} />
      </View>
    </MapPin>
  );
}

const StopNumber = ({ number }: Pick<StopPin, 'number'>) =>
  number ? (
    <Text allowFontScaling={false} style={styles.number}>
      {number}
    </Text>
  ) : (
    <View style={styles.dot} />
  );

const HOME_INK = '#263444';

export const HomeMarker = ({ at }: { at: MapPoint }) => (
  <MapPin at={at} label={t('runMap.home')} title={t('runMap.home')} anchor="centre" zIndex={35}>
    <View style={[styles.head, styles.home]}>
      <Icon name="home" size={17} color={HOME_INK} />
    </View>
  </MapPin>
);

const styles = StyleSheet.create({
  pin: { alignItems: 'center' },
  done: { opacity: 0.75 },
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
    marginBottom: 2,
    paddingHorizontal: 5,
    paddingVertical: 1,
    borderWidth: 1.5,
    borderColor: ROUTE_RED,
    borderRadius: 7,
    backgroundColor: Colors.white,
  },
  time: { fontSize: 12, lineHeight: 16, fontWeight: '700', color: ROUTE_RED },
  head: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: Colors.white,
    borderRadius: 17,
  },
  doneHead: { width: 24, height: 24 },
  home: { borderColor: HOME_INK, backgroundColor: Colors.white },
  number: { fontSize: 15, fontWeight: '700', color: Colors.white },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: Colors.white },
  tip: {
    marginTop: -3,
    borderTopWidth: 9,
    borderLeftWidth: 6,
    borderRightWidth: 6,
    borderLeftColor: 'transparent',
    borderRightColor: 'transparent',
  },
});
