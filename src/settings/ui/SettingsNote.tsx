import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';

/** A few words above a `SettingsGroup`. */
export const SettingsNote = ({ children }: { children: string }) => (
  <Text style={[useTextStyles().hint, { marginLeft: Spacing.xs }]}>{children}</Text>
);
