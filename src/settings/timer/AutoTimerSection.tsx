import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { isOffice } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { buildSettings } from '@/core/buildSettings';
import { apkDownloadUrl } from '@/help/updates/appPackage';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { links } from '@/platform/links';
import type { AutoTimerStatus } from '@/timer/autoTimerStatus';
import { autoTimerCapable } from '@/timer/fences/permission';
import { isAutoClockEnabled, setAutoClockEnabled } from '@/timer/sync/autoClock';
import { PhoneSettings } from '../ui/PhoneSettings';
import { useMemberSwitch } from '../useMemberSwitch';
import { LocationDisclosure } from './LocationDisclosure';
import { arrivalTime, timerLine } from './timerLine';
import { useAutoTimer } from './useAutoTimer';

interface Props {
  /** Without its own heading. */
  bare?: boolean;
}

/**
 * The switches of the job timer and the automatic clock. Hidden from office members, and on devices that can't notice
 * arrivals.
 */
export const AutoTimerSection = ({ bare }: Props) =>
  autoTimerCapable() && !isOffice() ? <Switches bare={bare} /> : null;

function Switches({ bare }: Props) {
  useLanguage();
  const { status, phone, isBusy, fail, retry, turn, explanation } = useAutoTimer();
  const clock = useMemberSwitch({ read: isAutoClockEnabled, write: setAutoClockEnabled, onFailure: fail });
  const { needsUpdate, permission, hasProblem, lastArrival } = phone;
  const isOn = phone.isOn && !needsUpdate;
  const isLocationOff = status.state === 'location-off';
  const needsSettings = isLocationOff || permission === 'foreground-only' || permission === 'denied';
  const follow = (opening: Promise<void>) => void opening.catch(fail);

  function download(): void {
    logger.logEvent('autotimer_apk_download');
    follow(links.open(apkDownloadUrl()));
  }

  return (
    <PhoneSettings label={t('settings.autoTimerLabel')} bare={bare}>
      <SwitchRow
        title={t('settings.autoTimer')}
        hint={timerLine(phone, status)}
        value={isOn}
        busy={isBusy}
        disabled={needsUpdate}
        onChange={turn}
      />
      <SwitchRow title={t('settings.autoClock')} hint={t(clockLine(isOn, clock.value))} {...clock} />
      {needsUpdate ? (
        <LinkButton icon="download-outline" label={t('settings.autoTimerDownloadApk')} onPress={download} />
      ) : null}
      {!needsUpdate && (hasProblem || isLocationOff || status.state === 'error') ? (
        <LinkButton label={t('common.retry')} disabled={isBusy} onPress={retry} />
      ) : null}
      {isOn ? <Watched status={status} lastArrival={lastArrival} limit={phone.limit} /> : null}
      {!needsUpdate && needsSettings ? (
        <LinkButton
          icon="settings-outline"
          label={t('settings.openPhoneSettingsLocation')}
          onPress={() => follow(links.openSettings())}
        />
      ) : null}
      <LocationDisclosure
        {...explanation}
        onReadPolicy={() => follow(links.open(`${buildSettings.siteUrl()}/privacy`))}
      />
    </PhoneSettings>
  );
}

function clockLine(isTimerOn: boolean, isClockOn: boolean) {
  if (!isTimerOn) return 'settings.autoClockNeedsTimer';
  return isClockOn ? 'settings.autoClockOn' : 'settings.autoClockOff';
}

const MOST_NAMES = 6;

interface WatchedProps {
  status: AutoTimerStatus;
  lastArrival: string | null;
  limit: number;
}

/** Says that the timer works, and which jobs it can't watch. */
function Watched({ status, lastArrival, limit }: WatchedProps) {
  const texts = useTextStyles();
  const { state, missing, missingNames = [], limited, limitedNames = [], nextToHomeNames = [] } = status;
  const listed = (names: readonly string[]) => ({ names: names.slice(0, MOST_NAMES).join(', ') });
  const lines = [
    state === 'ready' &&
      (lastArrival
        ? t('autoTime.lastArrival', { when: arrivalTime(lastArrival) })
        : t('autoTime.noArrivalYet')),
    missing > 0 && tPlural('autoTime.missing', missing),
    missingNames.length > 0 && t('autoTime.missingNames', listed(missingNames)),
    limited > 0 && tPlural('autoTime.limited', limited, { limit }),
    limitedNames.length > 0 && t('autoTime.limitedNames', listed(limitedNames)),
    nextToHomeNames.length > 0 && t('autoTime.nextToHomeNames', listed(nextToHomeNames)),
  ].filter((line) => line !== false);
  return (
    <View style={styles.lines}>
      {lines.map((line) => (
        <Text key={line} style={texts.hint}>
          {line}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ lines: { gap: 4 } });
