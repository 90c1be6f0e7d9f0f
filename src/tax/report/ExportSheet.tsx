import { StyleSheet, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { PickRow } from '@/app/ui/PickRow';
import { Sheet } from '@/app/ui/Sheet';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { EXPORTS, type ExportKind } from './exportReport';

interface Props {
  visible: boolean;
  onClose: () => void;
  onChosen: (kind: ExportKind) => void;
}

export function ExportSheet({ visible, onClose, onChosen }: Props) {
  const { textSecondary } = useTheme();
  return (
    <Sheet visible={visible} title={t('phase7.export')} onClose={onClose}>
      <View style={styles.choices}>
        {(Object.keys(EXPORTS) as ExportKind[]).map((kind) => (
          <PickRow
            key={kind}
            leading={<Icon name="download-outline" size={20} color={textSecondary} />}
            title={t(EXPORTS[kind])}
            onPress={() => {
              onClose();
              onChosen(kind);
            }}
          />
        ))}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ choices: { gap: Spacing.sm } });
