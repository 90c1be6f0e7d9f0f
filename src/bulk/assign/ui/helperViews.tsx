import { StyleSheet, Text, View } from 'react-native';
import { Avatar } from '@/app/ui/Avatar';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { PickRow } from '@/app/ui/PickRow';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { normalizeHex } from '@/run/cards/crewColors';
import { jobsToChange } from '../runHelper';
import type { AddWorkerState, ColoredWorker } from '../useAddWorker';

/** Who helps on the run now, and who could. */
export function HelperList({ state }: { state: AddWorkerState }) {
  const texts = useTextStyles();
  const { currentHelper: current } = state;
  return (
    <>
      <Text style={texts.quiet}>{t('runHeader.awIntro')}</Text>
      {current ? (
        <View style={styles.current}>
          <Badge member={current} />
          <View style={styles.fills}>
            <Text style={texts.hint}>{t('runHeader.awOnThisRun')}</Text>
            <Text style={texts.label}>{current.name}</Text>
          </View>
          <Button
            variant="danger"
            label={t('dayClosure.remove')}
            busy={state.isBusy}
            onPress={() => state.apply({ id: null, name: current.name })}
          />
        </View>
      ) : null}
      {state.isLoading ? <Loading /> : <Members state={state} />}
      <InlineError message={state.error} />
    </>
  );
}

function Members({ state }: { state: AddWorkerState }) {
  const texts = useTextStyles();
  const { textSecondary } = useTheme();
  if (state.failure) return <LoadFailed message={state.failure} onRetry={() => void state.reload()} />;
  if (!state.members.length) {
    return (
      <View style={styles.centred}>
        <Icon name="people-outline" size={40} color={textSecondary} />
        <Text style={texts.label}>{t('runHeader.awNoTeamTitle')}</Text>
        <Text style={[texts.hint, styles.centredText]}>{t('runHeader.awNoTeamHint')}</Text>
      </View>
    );
  }
  return (
    <>
      <Text style={texts.label}>
        {t(state.currentHelper ? 'runHeader.awSwitchTo' : 'runHeader.awChooseWorker')}
      </Text>
      {state.members.map((member) => (
        <PickRow
          key={member.id}
          leading={<Badge member={member} />}
          title={member.name}
          disabled={state.isBusy}
          onPress={() => state.pick(member)}
        />
      ))}
    </>
  );
}

export function ConfirmHelper({ state, member }: { state: AddWorkerState; member: ColoredWorker }) {
  const texts = useTextStyles();
  const { run, replaces, isBusy } = state;
  const count = jobsToChange(run, member.id, replaces).length;
  const taken = run.filter(({ helper_id }) => helper_id && helper_id !== member.id).length;
  const fate = t(replaces ? 'runHeader.awReplaceNote' : 'runHeader.awSkipNote');
  return (
    <>
      <View style={styles.centred}>
        <Badge member={member} size={64} />
        <Text style={texts.heading}>{member.name}</Text>
        <Text style={[texts.body, styles.centredText]}>{tPlural('runHeader.awConfirmBody', count)}</Text>
        <Text style={[texts.hint, styles.centredText]}>{t('runHeader.awTodayNote')}</Text>
      </View>
      {taken ? (
        <SwitchRow
          title={t('runHeader.awReplaceWorker')}
          hint={`${tPlural('runHeader.awOtherWorkerCount', taken)} ${fate}`}
          value={replaces}
          disabled={isBusy}
          onChange={state.setReplaces}
        />
      ) : null}
      <InlineError message={state.error} />
      <View style={styles.footer}>
        <Button variant="quiet" label={t('common.back')} disabled={isBusy} onPress={() => state.pick(null)} />
        <Button
          label={t(count ? 'runHeader.awAddToRun' : 'runHeader.awNothingToAdd')}
          disabled={!count}
          busy={isBusy}
          onPress={() => state.apply(member)}
          style={styles.fills}
        />
      </View>
    </>
  );
}

function Badge({ member: { name, color }, size = 36 }: { member: ColoredWorker; size?: number }) {
  const { textSecondary, white } = useTheme();
  const [initial = '?'] = name.trim();
  return (
    <Avatar color={normalizeHex(color) ?? textSecondary} size={size}>
      <Text style={[boldText(size / 2), { color: white }]}>{initial.toUpperCase()}</Text>
    </Avatar>
  );
}

const styles = StyleSheet.create({
  current: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingVertical: Spacing.sm },
  fills: { flex: 1 },
  centred: { alignItems: 'center', gap: Spacing.sm, paddingVertical: Spacing.lg },
  centredText: { textAlign: 'center' },
  footer: { flexDirection: 'row', gap: Spacing.sm, marginTop: 'auto' },
});
