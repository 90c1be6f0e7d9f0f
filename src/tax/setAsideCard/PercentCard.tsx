import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { IconButton } from '@/app/ui/IconButton';
import { InlineError } from '@/app/ui/InlineError';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { normalisePct } from '../setAside';
import type { TaxSetAsideState, useTaxSetAside } from './useTaxSetAside';

interface Props {
  state: TaxSetAsideState;
  setPct: ReturnType<typeof useTaxSetAside>['setPct'];
}

/** Which part of the profit to put aside. Only the owner chooses it. */
export function PercentCard({ state, setPct }: Props) {
  const texts = useTextStyles();
  const { pct, canEditPct } = state;
  return (
    <SettingsGroup padded title={t('setAside.choosePct')}>
      {canEditPct ? (
        <PercentField state={state} setPct={setPct} />
      ) : (
        <Text style={texts.body}>
          {pct === null ? t('setAside.ownerChooses') : t('setAside.ownerSet', { pct })}
        </Text>
      )}
    </SettingsGroup>
  );
}

function PercentField({ state: { pct, cfg }, setPct }: Props) {
  const texts = useTextStyles();
  /** What was typed and isn't saved. A percentage that loads meanwhile doesn't replace it. */
  const [typed, setTyped] = useState<string | null>(null);
  const [message, setMessage] = useState('');

  const save = useStableCallback((): void => {
    if (typed === null) return;
    const chosen = cfg && normalisePct(typed, cfg);
    if (typed && chosen === null) {
      setMessage(t('setAside.pctRange', { min: cfg?.pctMin ?? 0, max: cfg?.pctMax ?? 60 }));
      return;
    }
    choose(chosen);
  });
  // Saves on unmount too: a phone reports no blur when the whole sheet closes.
  useEffect(() => save, [save]);

  function choose(chosen: number | null): void {
    setMessage('');
    setTyped(null);
    void setPct(chosen);
  }
  const step = (icon: 'remove' | 'add', change: number) => (
    <IconButton
      icon={icon}
      label={t(change < 0 ? 'setAside.decrease' : 'setAside.increase')}
      disabled={pct === null}
      onPress={() => cfg && choose(Math.min(Math.max((pct ?? 0) + change, cfg.pctMin), cfg.pctMax))}
    />
  );

  return (
    <>
      <Text style={texts.hint}>{t('setAside.choosePctHelp')}</Text>
      <View style={styles.row}>
        {step('remove', -1)}
        <View style={styles.field}>
          <Field
            label={t('setAside.choosePct')}
            placeholder="—"
            after="%"
            inputMode="numeric"
            returnKeyType="done"
            isWrong={message !== ''}
            value={typed ?? String(pct ?? '')}
            onChangeText={(text) => setTyped(text.replace(/\D/g, '').slice(0, 2))}
            onBlur={save}
            onSubmitEditing={save}
          />
        </View>
        {step('add', 1)}
        <Button label={t('common.save')} onPress={save} />
      </View>
      <InlineError message={message} />
    </>
  );
}

const styles = StyleSheet.create({
  // On a narrow phone the last button takes a line of its own, so that two digits fit into the field.
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.xs },
  field: { flex: 1, minWidth: 96 },
});
