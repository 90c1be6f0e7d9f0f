import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import type { ImportChoice } from './decisions';
import { changeLines, memberLines } from './groupTexts';
import { GroupDetails } from './ui/GroupDetails';
import { GroupHead } from './ui/GroupHead';
import type { GroupAction, ImportGroup } from '../../../supabase/functions/import-clients/wire';

interface Props {
  group: ImportGroup;
  /** What will happen to the group; null while the user has to choose. */
  action: GroupAction | null;
  choice?: ImportChoice;
  onChange: (choice: ImportChoice) => void;
  /** The existing client can no longer be updated. */
  updateBlocked: boolean;
  /** Locks the choices. The row can still be opened. */
  disabled: boolean;
  expanded: boolean;
  onToggleExpanded: () => void;
}

/** One client of an import: the details, what will happen, and the user's choices. */
export function ImportGroupRow(props: Props) {
  const { group, action, choice, disabled, expanded } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const choose = (chosen: ImportChoice) => props.onChange({ ...choice, ...chosen });
  const lines =
    action === 'update' ? changeLines(group, choice) : action === 'split' ? memberLines(group, choice) : [];

  return (
    <View
      role="group"
      aria-label={group.name}
      style={[styles.card, action === null && styles.undecided, action === 'skip' && styles.skipped]}
    >
      <GroupHead group={group} expanded={expanded} onPress={props.onToggleExpanded} />
      <View style={styles.body}>
        {lines.length ? (
          <View>
            {lines.map((line, place) => (
              <Text key={place} numberOfLines={2} style={styles.addition}>{`+ ${line}`}</Text>
            ))}
          </View>
        ) : null}
        {action === 'update' && !lines.length ? (
          <Text style={styles.nothing}>{t('clients.importChangeNothing')}</Text>
        ) : null}
        <ChipRow>
          {chipsOf(props).map(({ labelKey, sets, isChosen = sets === action }) => (
            <Chip
              key={labelKey}
              fills
              label={t(labelKey)}
              selected={isChosen}
              disabled={disabled}
              onPress={() => choose({ action: sets })}
            />
          ))}
        </ChipRow>
      </View>
      {expanded ? (
        <GroupDetails group={group} action={action} choice={choice} disabled={disabled} onChoose={choose} />
      ) : null}
    </View>
  );
}

interface ActionChip {
  labelKey: TextKey;
  sets: GroupAction;
  /** Whether the chip is selected. If missing, it is selected when the group's action equals `sets`. */
  isChosen?: boolean;
}

function chipsOf({ group, action, updateBlocked }: Props): ActionChip[] {
  const skip: ActionChip = { labelKey: 'clients.importActionSkip', sets: 'skip' };
  if (group.check_merge) {
    return [
      { labelKey: 'clients.importActionAddAsOne', sets: 'add' },
      { labelKey: 'clients.importActionAddEach', sets: 'split' },
      skip,
    ];
  }
  if (action === 'split') return [{ labelKey: 'clients.importActionSplitOn', sets: 'add', isChosen: true }];
  const usual: ActionChip[] = [{ labelKey: 'clients.importActionAdd', sets: 'add' }, skip];
  const mayUpdate = group.existing && !updateBlocked;
  return mayUpdate ? [{ labelKey: 'clients.importActionUpdate', sets: 'update' }, ...usual] : usual;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
    },
    undecided: { borderColor: colors.warningDark },
    skipped: { opacity: 0.6 },
    body: { gap: Spacing.sm, paddingHorizontal: 12, paddingBottom: 12 },
    addition: { fontSize: 14, lineHeight: 20, color: colors.successText },
    nothing: { fontSize: 14, lineHeight: 20, color: colors.textSecondary },
  });
