import { StyleSheet, Text, View } from 'react-native';
import type { ScreenProps } from '@/app/navigation/routes';
import { MemberPageFrame } from '@/app/site/MemberPageFrame';
import { useTextStyles } from '@/app/ui/textStyles';
import { Colors } from '@/app/ui/theme';
import { isOperator } from '@/core/identity';
import { t } from '@/i18n/messages';
import { ImportClientsModal } from './ImportClientsModal';

/** The import as a web page, which the phone app opens for office staff. Closing it opens the client list. */
export function ImportClientsPage({ navigation }: ScreenProps<'ImportClients'>) {
  const texts = useTextStyles();
  if (isOperator()) {
    return (
      <MemberPageFrame title={t('clients.importModalTitle')}>
        <Text style={texts.body}>{t('clients.importNotForCrew')}</Text>
      </MemberPageFrame>
    );
  }
  return (
    <View style={styles.behind}>
      <ImportClientsModal visible onClose={() => navigation.replace('Clients')} onImported={() => {}} />
    </View>
  );
}

const styles = StyleSheet.create({ behind: { flex: 1, backgroundColor: Colors.bgCanvas } });
