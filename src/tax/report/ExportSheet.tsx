import { useRef } from 'react';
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
  /** Called once this sheet has closed: the system's share sheet can't open before. */
  onChosen: (kind: ExportKind) => void;
}

export function ExportSheet({ visible, onClose, onChosen }: Props) {
  const { textSecondary } = useTheme();
  const chosen = useRef<ExportKind | null>(null);

  function passOn(): void {
    const kind = chosen.current;
    chosen.current = null;
    if (kind) onChosen(kind);
  }

  return (
    <Sheet visible={visible} title={t('phase7.export')} onClose={onClose} onClosed={passOn}>
      <View style={styles.choices}>
        {(Object.keys(EXPORTS) as ExportKind[]).map((kind) => (
          <PickRow
            key={kind}
            leading={<Icon name="download-outline" size={20} color={textSecondary} />}
            title={t(EXPORTS[kind])}
            onPress={() => {
              chosen.current = kind;
              onClose();
            }}
          />
        ))}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ choices: { gap: Spacing.sm } });
