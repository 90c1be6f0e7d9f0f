/*
 * Sets, changes or clears a member's hourly rate. The typed text becomes a number, or null when
 * the field is empty, and whenIn then settles whether past hours are affected too. Its answer is
 * merged into the same update as the rate, so both are sent together. Cancelling that question, or
 * a failed update, leaves the form open with its text.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { chooseDialog, toastError } from '@/core/dialogs';
import { currencySymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import { readRate } from '../rate';
import { type BusinessMember, updateMember } from '../teamData';
import type { Sheets } from '../useSheets';

interface Props {
  sheets: Sheets;
  onSaved: () => void;
}

/**
 * A new key at each opening mounts a fresh form, which starts from the stored rate instead of from
 * text left over from last time.
 */
export const RateSheet = ({ sheets, onSaved }: Props) => (
  <Sheet
    closeButton
    keyboardAware
    visible={sheets.sheet === 'rate'}
    title={t('team.hourlyRateTitle')}
    onClose={sheets.close}
  >
    {sheets.member ? <RateForm key={sheets.opening} member={sheets.member} onSaved={onSaved} /> : null}
  </Sheet>
);

function RateForm({ member, onSaved }: { member: BusinessMember; onSaved: () => void }) {
  const texts = useTextStyles();
  // A rate of 30 starts as "30" and a missing one as an empty field, while 0 stays "0" and isn't
  // taken for missing.
  const [text, setText] = useState(String(member.hourly_rate ?? ''));
  const [error, setError] = useState('');
  const [isBusy, whileBusy] = useBusy();
  const isEmpty = !text.trim();

  async function save(): Promise<void> {
    const hourly_rate = isEmpty ? null : readRate(text);
    // Null has two meanings here: an empty field clears the rate, but null from readRate means the
    // text couldn't be read. Without the second test, clearing would be refused as invalid.
    if (hourly_rate === null && !isEmpty) {
      setError(t('team.rateInvalid'));
      return;
    }
    // Waits for the user's answer inside whileBusy, so the button stays disabled while the
    // question is open.
    const change = await whenIn(member, hourly_rate);
    if (!change) return;
    try {
      await updateMember(member.id, { hourly_rate, ...change });
      onSaved();
    } catch (failure) {
      toastError(humanizeDbError(failure));
    }
  }
  const label = t(isEmpty ? 'team.clearRate' : 'team.saveRate');
  return (
    <View style={styles.form}>
      <Text style={texts.body}>{t('team.setRateFor', { name: member.display_name ?? '' })}</Text>
      <View>
        <Field
          autoFocus
          label={t('team.hourlyRateTitle')}
          placeholder={t('team.ratePlaceholder')}
          before={currencySymbol()}
          inputMode="decimal"
          value={text}
          onChangeText={(typed) => {
            setText(typed);
            setError('');
          }}
        />
        <InlineError message={error} />
      </View>
      <Button
        label={isBusy ? t('team.savingEllipsis') : label}
        disabled={isBusy}
        onPress={() => void whileBusy(save)}
      />
    </View>
  );
}

/** Asks whether a changed rate applies from today on, or also to past hours. Null if the user cancels. */
async function whenIn(
  { hourly_rate, past_rates }: BusinessMember,
  next: number | null,
): Promise<Partial<BusinessMember> | null> {
  // Past rates count as well. A member whose rate was cleared earlier still has hours to ask
  // about, even though the present rate is null.
  const hadRate = hourly_rate !== null || (past_rates as unknown[]).length > 0;
  // With no rate before, or with the same one again, there is nothing to ask and the update adds
  // no further field.
  if (!hadRate || hourly_rate === next) return {};
  const items = [{ label: t('team.rateFromToday') }, { label: t('team.rateForAllHours') }];
  const chosen = await chooseDialog({ title: t('team.rateFromWhen'), items });
  if (chosen === null) return null;
  // Going from 30 to 35, the first answer sends only hourly_rate 35. The second also sends
  // past_rates null, which drops the earlier rates.
  return chosen === 0 ? {} : { past_rates: null };
}

const styles = StyleSheet.create({ form: { gap: Spacing.md } });
