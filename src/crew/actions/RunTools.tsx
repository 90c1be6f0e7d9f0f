import { useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ownPending } from '../run/crewJob';
import type { CrewActions } from './useCrewActions';

/** Buttons to reorder or skip the remaining jobs. */
export function RunTools({ actions }: { actions: CrewActions }) {
  const { day, openSheet, isTypingReason } = actions;
  const { jobs } = useSyncExternalStore(day.store.subscribe, day.store.get);
  // Kept after use, so that the same reason needn't be typed again.
  const [reason, setReason] = useState('');
  const count = ownPending(jobs).length;

  function skipAll(): void {
    actions.setIsTypingReason(false);
    actions.skipRemaining(reason);
  }

  return (
    <>
      {isTypingReason ? (
        <View style={styles.box}>
          <Field
            autoFocus
            label={t('crew.enterReason')}
            value={reason}
            onChangeText={setReason}
            returnKeyType="done"
            onSubmitEditing={skipAll}
          />
          <View style={styles.row}>
            <Button
              variant="quiet"
              label={t('common.cancel')}
              onPress={() => actions.setIsTypingReason(false)}
              style={styles.half}
            />
            <Button label={t('crew.skipAll')} onPress={skipAll} style={styles.half} />
          </View>
        </View>
      ) : null}
      {count > 1 && !isTypingReason ? (
        <View style={[styles.box, styles.row]}>
          <Button
            variant="quiet"
            label={t('crew.reorder')}
            onPress={() => openSheet({ name: 'reorder' })}
            style={styles.oneWord}
          />
          <Button
            variant="quiet"
            label={t('crew.skipRemaining', { count })}
            onPress={() => openSheet({ name: 'reason' })}
            style={styles.half}
          />
        </View>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  box: { gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingVertical: Spacing.sm },
  row: { flexDirection: 'row', gap: Spacing.sm },
  half: { flexGrow: 1, flexShrink: 1 },
  oneWord: { flexGrow: 1 }, // it would break if it shrank beside a longer label
});
