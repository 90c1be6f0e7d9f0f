import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { scheduledLabel } from './history/moments';
import type { OwnWordsSent } from './notify/bulkEmail';
import type { ResultLine } from './ui/TonedLine';

/** The result lines for e-mails in the business's own words. */
export function ownWordsResultLines(sent: OwnWordsSent, nameOf: (clientId: string) => string): ResultLine[] {
  const { repeated, waiting, goesOnAt, mostADay, leftOutIds, refusedIds, unknownIds } = sent;
  const namesOf = (ids: string[]) => ({ names: ids.map(nameOf).join(', ') });
  const lines: (ResultLine | false)[] = [
    waiting > 0 && {
      tone: 'warning',
      text: goesOnAt
        ? tPlural('bulkEmail.waiting', waiting, {
            most: mostADay.toLocaleString(getDateLocale()),
            time: scheduledLabel(goesOnAt),
          })
        : tPlural('notify.resultEmailsWaiting', waiting),
    },
    repeated > 0 && { tone: 'warning', text: tPlural('bulkEmail.repeated', repeated) },
    leftOutIds.length > 0 && {
      tone: 'warning',
      text: tPlural('bulkEmail.leftOut', leftOutIds.length, namesOf(leftOutIds)),
    },
    refusedIds.length > 0 && {
      tone: 'danger',
      text: tPlural('bulkEmail.refused', refusedIds.length, namesOf(refusedIds)),
    },
    unknownIds.length > 0 && {
      tone: 'danger',
      text: `${t('phase6.failedReason')}\n${t('phase6.failedClients', namesOf(unknownIds))}`,
    },
  ];
  return lines.filter((line) => !!line);
}
