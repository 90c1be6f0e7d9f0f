/*
 * Lets the user give one member a new colour, from the palette or as a typed hex code. The form
 * works out a single colour from its mode, the picked swatch and the typed text, and the preview,
 * the swatches and the save all follow from that. Typed text counts only once it reads as a hex
 * code, and it is adjusted for legibility before it is shown, compared or saved. A successful save
 * goes to updateMember and then to onSaved, while a failed one leaves the form as it was.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon, type IconName } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { isOneOf } from '@/core/states';
import { t } from '@/i18n/messages';
import {
  CREW_COLOR_FALLBACK,
  CREW_COLORS,
  ensureLegibleColor,
  findNearbyColorOwner,
  normalizeHex,
} from '@/run/cards/crewColors';
import { type BusinessMember, updateMember } from '../teamData';
import type { Sheets } from '../useSheets';
import { MemberAvatar } from './MemberAvatar';

interface Props {
  sheets: Sheets;
  members: readonly BusinessMember[];
  /**
   * Runs only after the update has succeeded. The form doesn't close its sheet, so whatever should
   * happen next is up to this callback.
   */
  onSaved: () => void;
}

/**
 * The key changes with each opening, so the form mounts afresh and reads the member's current
 * colour again. Without it, a colour picked but not saved would still be there the next time.
 * Closing leaves both key and member alone, so the form stays whole while the sheet slides out.
 */
export const ColourSheet = ({ sheets, ...props }: Props) => (
  <Sheet
    closeButton
    keyboardAware
    visible={sheets.sheet === 'colour'}
    title={t('team.crewColourTitle')}
    onClose={sheets.close}
  >
    {sheets.member ? <ColourForm key={sheets.opening} member={sheets.member} {...props} /> : null}
  </Sheet>
);

type FormProps = Omit<Props, 'sheets'> & { member: BusinessMember };

function ColourForm({ member, members, onSaved }: FormProps) {
  const texts = useTextStyles();
  const stored = normalizeHex(member.color);
  // A stored colour outside the palette opens the form in custom mode with its code filled in. If
  // #123456 is stored and isn't in CREW_COLORS, the text field starts with it; a palette colour,
  // or none, starts with an empty field.
  const startsCustom = stored !== null && !isOneOf(CREW_COLORS, stored);
  // May hold a colour that no swatch has, but then custom mode is on and this value isn't used.
  // Pressing a swatch replaces it and leaves custom mode in the same step.
  const [chosen, setChosen] = useState<string>(stored ?? CREW_COLORS[0]);
  const [isCustom, setIsCustom] = useState(startsCustom);
  const [text, setText] = useState(startsCustom ? stored : '');
  const [error, setError] = useState('');
  const [isBusy, whileBusy] = useBusy();
  const typed = normalizeHex(text);
  // Stays null while the text is no readable hex code. The legible version can differ from what
  // was typed, and it is this version that gets saved, not the text in the field.
  const custom = typed && ensureLegibleColor(typed);
  // Can be null only in custom mode, since a palette choice has a value from the start. The
  // preview then falls back to CREW_COLOR_FALLBACK, but save refuses.
  const color = isCustom ? custom : chosen;

  // Runs inside whileBusy, which disables the button until the update has settled. The error under
  // the field is for unreadable text, and a failed update is reported as a toast instead.
  async function save(): Promise<void> {
    if (!color) {
      setError(t('team.colorInvalid'));
      return;
    }
    try {
      await updateMember(member.id, { color });
      onSaved();
    } catch (failure) {
      toastError(humanizeDbError(failure));
    }
  }
  return (
    <View style={styles.form}>
      <View style={styles.preview}>
        <MemberAvatar member={{ ...member, is_active: true, color: color ?? CREW_COLOR_FALLBACK }} />
        <View style={styles.words}>
          <Text style={texts.label}>{member.display_name}</Text>
          <Text style={texts.hint}>{t('team.autoAssignedHint')}</Text>
        </View>
      </View>
      <View role="radiogroup" aria-label={t('team.crewColourTitle')} style={styles.swatches}>
        {CREW_COLORS.map((option) => (
          <Swatch
            key={option}
            label={option}
            color={option}
            isChosen={!isCustom && option === chosen}
            onPress={() => {
              setChosen(option);
              setIsCustom(false);
              // The error belongs to the typed code. If it stayed, it would show up again on
              // returning to custom mode, where the typed text is also kept.
              setError('');
            }}
          />
        ))}
        <Swatch
          label={t('team.customHex')}
          color={custom ?? CREW_COLOR_FALLBACK}
          icon="color-palette"
          isChosen={isCustom}
          onPress={() => setIsCustom(true)}
        />
      </View>
      {isCustom ? (
        <View style={styles.custom}>
          <Text style={texts.label}>{t('team.customHex')}</Text>
          <Field
            label={t('team.customHex')}
            placeholder="#2563EB"
            maxLength={7}
            autoCapitalize="none"
            value={text}
            onChangeText={(next) => {
              setText(next);
              setError('');
            }}
          />
          <InlineError message={error} />
          {custom ? <Likeness color={custom} member={member} members={members} /> : null}
        </View>
      ) : null}
      <Button
        label={t(isBusy ? 'team.savingEllipsis' : 'team.saveColour')}
        disabled={isBusy}
        onPress={() => void whileBusy(save)}
      />
    </View>
  );
}

/** Warns when the colour is hard to tell from another member's. */
function Likeness({ color, member, members }: Omit<FormProps, 'onSaved'> & { color: string }) {
  const texts = useTextStyles();
  // The member is left out, or their own present colour would count as a collision. Inactive
  // members don't count either, so their colours can be reused without a warning. The hint doesn't
  // block saving.
  const others = members.filter(({ id, is_active }) => is_active && id !== member.id);
  const owner = findNearbyColorOwner(
    color,
    others.map((other) => ({ name: other.display_name, color: other.color })),
  );
  return owner ? <Text style={texts.hint}>{t('team.colourCollisionHint', { owner })}</Text> : null;
}

interface SwatchProps {
  label: string;
  color: string;
  /** Shown while the colour isn't chosen. */
  icon?: IconName;
  isChosen: boolean;
  onPress: () => void;
}

function Swatch({ label, color, icon, isChosen, onPress }: SwatchProps) {
  const { white, textPrimary } = useTheme();
  // The checkmark takes the place of the icon, so a chosen custom swatch shows no palette symbol.
  const shown = isChosen ? 'checkmark' : icon;
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={isChosen}
      onPress={onPress}
      style={[styles.swatch, { backgroundColor: color, borderColor: isChosen ? textPrimary : color }]}
    >
      {shown ? <Icon name={shown} size={26} color={white} /> : null}
    </Pressable>
  );
}

/**
 * A swatch is 56 wide with a radius of 28, which makes it a circle. Its border is always 3 wide
 * and takes the fill colour when not chosen, so choosing one doesn't shift the layout.
 */
const styles = StyleSheet.create({
  form: { gap: Spacing.md },
  preview: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm + Spacing.xs },
  words: { flex: 1 },
  swatches: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm + Spacing.xs },
  swatch: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 3,
    borderRadius: 28,
  },
  custom: { gap: Spacing.sm },
});
