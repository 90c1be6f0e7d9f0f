import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Notice } from '@/app/ui/Notice';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { toastError } from '@/core/dialogs';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { mileageOfferEligible } from '@/mileage/offer/offerRules';
import { useRecorderSwitch } from '@/mileage/useRecorderSwitch';
import { links } from '@/platform/links';
import { subscribeAutoTimerStatus } from '@/timer/autoTimerStatus';
import { resolveMileageCountry } from '@/utils/mileage/country';
import { readRecordedLegs, setRecorderOptedIn } from '@/utils/mileage/recorder/control';
import { readMileageStatus } from '@/utils/mileage/status';
import { recorderLine } from './recorderLine';

async function readRecorder() {
  const [status, legs] = await Promise.all([readMileageStatus(), readRecordedLegs()]);
  let lastDrive = '';
  for (const { endedAt = '' } of legs) if (endedAt > lastDrive) lastDrive = endedAt;
  return { ...status, lastDrive };
}

/** Whether this phone records the owner's drives. Shown only if the business can have a mileage log. */
export function MileageRecorderSection() {
  useLanguage();
  const texts = useTextStyles();
  const { data: country } = useLoad(resolveMileageCountry, []);
  const recorder = useRecorderSwitch(mileageOfferEligible(country), readRecorder);
  const { status, reload, isBusy, whileBusy, turnOn, sheet } = recorder;

  // The recorder needs the job timer, whose switch is on the same screen.
  useEffect(() => subscribeAutoTimerStatus(() => void reload()), [reload]);

  const turnOff = () =>
    void whileBusy(async () => {
      await setRecorderOptedIn(false).catch(() => toastError(t('mileage.saveFailed')));
      await reload();
    });

  if (!status) return sheet;
  const title = t('mileage.recorderToggle');
  if (!status.canRecord) {
    return (
      <View style={styles.section}>
        <Text style={texts.label}>{title}</Text>
        <Text style={texts.hint}>{t('mileage.offerLookupOnly')}</Text>
        {sheet}
      </View>
    );
  }
  const line = recorderLine(status, status.lastDrive);
  const needsOwner = status.kind === 'attention';
  return (
    <View style={styles.section}>
      <SwitchRow
        title={title}
        hint={needsOwner ? undefined : line}
        value={status.kind !== 'off'}
        busy={isBusy}
        onChange={(isOn) => (isOn ? turnOn() : turnOff())}
      />
      {needsOwner ? <Notice tone="warning" text={line} /> : null}
      {status.cause === 'permission' || status.cause === 'location_off' ? (
        <LinkButton
          icon="settings-outline"
          label={t('mileage.openSettings')}
          onPress={() => void links.openSettings().catch(() => {})}
        />
      ) : null}
      {status.cause === 'auto_timer_off' ? (
        <LinkButton label={t('mileage.turnOnJobTimers')} disabled={isBusy} onPress={turnOn} />
      ) : null}
      {sheet}
    </View>
  );
}

const styles = StyleSheet.create({ section: { gap: Spacing.sm } });
