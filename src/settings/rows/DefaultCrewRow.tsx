import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { TeamMember } from '@/core/teamDirectory';
import { t } from '@/i18n/messages';
import type { FormProps } from '../ui/fields';
import { SettingRow } from '@/app/ui/SettingRow';

interface Props extends FormProps {
  candidates: readonly TeamMember[];
}

/** The member who helps on the owner's new jobs. Each tap chooses the next member. */
export function DefaultCrewRow({ candidates, profile, setProfile }: Props) {
  const styles = useThemedStyles(makeStyles);
  const chosenId = profile.default_helper_id;
  const chosen = candidates.find(({ user_id }) => user_id === chosenId);

  function cycle(): void {
    const choices = [null, ...candidates.map(({ user_id }) => user_id)];
    // For a member who has left the team, `indexOf` returns -1, and the next choice is nobody.
    const default_helper_id = choices[(choices.indexOf(chosenId) + 1) % choices.length]!;
    setProfile((old) => ({ ...old, default_helper_id }));
  }

  return (
    <View>
      <SettingRow
        icon="people-outline"
        title={t('settings.defaultCrewMember')}
        value={chosen?.display_name || t(chosenId ? 'settings.inactiveLabel' : 'common.none')}
        onPress={cycle}
      />
      <Text style={styles.hint}>{t('settings.defaultCrewHint')}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({ hint: { ...textStyles(colors).hint, paddingHorizontal: 14, paddingBottom: 14 } });
