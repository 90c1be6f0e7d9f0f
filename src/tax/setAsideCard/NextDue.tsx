import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, type TextKey } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { dueDateLabel } from '../reminders';
import type { SetAsideConfig, TaxDueKind, TaxDueRow } from '../setAside';
import { longDay, movedDateNote, shownDay } from './dueDates';

const NOTE_KEYS: Record<TaxDueKind, TextKey> = {
  us_1040es: 'setAside.dueUsNote',
  au_payg: 'setAside.dueAuNote',
  uk_jan: 'setAside.dueUkJanNote',
  uk_jul: 'setAside.dueUkJulNote',
};

interface Props {
  cfg: SetAsideConfig;
  due?: TaxDueRow | null;
  recentPast: TaxDueRow | null;
}

/** The next date on which income tax is due, and one that has just passed. */
export function NextDue({ cfg, due, recentPast }: Props) {
  const texts = useTextStyles();
  const shift = due && movedDateNote(due, cfg);
  return (
    <>
      {due ? (
        <SettingsGroup padded title={t('setAside.nextDue')}>
          <Text style={texts.heading}>{longDay(shownDay(due), cfg)}</Text>
          <Text style={texts.body}>{dueDateLabel(due.kind)}</Text>
          {shift ? <Text style={texts.body}>{shift}</Text> : null}
          <Text style={texts.hint}>{t(NOTE_KEYS[due.kind])}</Text>
          {due.status === 'pattern' ? <Text style={texts.hint}>{t('setAside.duePattern')}</Text> : null}
        </SettingsGroup>
      ) : null}
      {recentPast ? (
        <Text style={texts.hint}>
          {t('setAside.lastDue', {
            label: dueDateLabel(recentPast.kind),
            date: longDay(shownDay(recentPast), cfg),
          })}
        </Text>
      ) : null}
    </>
  );
}
