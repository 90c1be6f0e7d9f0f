/*
 * Shows who will get the message and who won't, reading the draft without changing it.
 * `Unsubscribed` is separate because the audience step shows the same warning.
 */
import { Text } from 'react-native';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { TonedLine } from '../../ui/TonedLine';
import type { Draft } from '../types';
import { MOST_LISTED, nameOf } from '../words';

/** The names of the first recipients, and how many clients are left out. */
export function Recipients({ headline, draft }: { headline: string; draft: Draft }) {
  const texts = useTextStyles();
  const { recipients, unreachableCount } = draft;
  const names = recipients.slice(0, MOST_LISTED).map(nameOf).join(', ');
  // With 5 recipients, 3 names are followed by a count of 2. With 2 recipients it is -1, and the
  // names stand alone.
  const count = recipients.length - MOST_LISTED;
  return (
    <Section title={headline}>
      {names ? (
        <Text style={texts.quiet}>{count > 0 ? `${names} ${t('phaseB2.andMore', { count })}` : names}</Text>
      ) : null}
      {unreachableCount ? (
        <TonedLine tone="warning" text={tPlural('phaseB2.notIncluded', unreachableCount)} />
      ) : null}
      <Unsubscribed draft={draft} />
    </Section>
  );
}

/**
 * Lists the name of each unsubscribed client without the limit used above. `mailAppAddress`
 * switches between two wordings, and only the second depends on how many clients there are.
 */
export function Unsubscribed({ draft: { unsubscribed, mailAppAddress } }: { draft: Draft }) {
  if (!unsubscribed.length) return null;
  const names = unsubscribed.map(nameOf).join(', ');
  const text = mailAppAddress
    ? t('bulkEmail.answerYourself', { name: names })
    : tPlural('bulkEmail.unsubscribed', unsubscribed.length, { names });
  return <TonedLine tone="warning" text={text} />;
}
