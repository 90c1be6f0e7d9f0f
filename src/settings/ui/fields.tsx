import type { ReactNode } from 'react';
import { StyleSheet, Text, type TextInputProps, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import type { ProfileForm, SettingsStore } from '../types';

export interface FormProps {
  profile: ProfileForm;
  setProfile: SettingsStore['editProfile'];
}

interface LabelledProps {
  label: string;
  /** Shown after the label, in lighter type. */
  aside?: string;
  children: ReactNode;
}

export function Labelled({ label, aside, children }: LabelledProps) {
  const texts = useTextStyles();
  return (
    <View style={styles.labelled}>
      <Text style={texts.label}>
        {label}
        {aside ? <Text style={texts.hint}>{aside}</Text> : null}
      </Text>
      {children}
    </View>
  );
}

type TextName = {
  [Name in keyof ProfileForm]: ProfileForm[Name] extends string ? Name : never;
}[keyof ProfileForm];

interface ProfileFieldProps extends FormProps, TextInputProps {
  name: TextName;
  label: string;
  isWrong?: boolean;
  keepsLabel?: boolean;
}

export const ProfileField = ({ profile, setProfile, name, ...props }: ProfileFieldProps) => (
  <Field
    {...props}
    value={profile[name]}
    onChangeText={(text) => setProfile((old) => ({ ...old, [name]: text }))}
  />
);

const styles = StyleSheet.create({ labelled: { gap: Spacing.xs } });
