import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { mapLicences } from '@/platform/map';

// Browsers load the long texts only when they are opened.
const loadLicences = async () => (await import('./licences')).licences;

/** The licences of the app's packages and of its map. */
export function Licences() {
  const texts = useTextStyles();
  const { data: licences, failure, reload } = useLoad(loadLicences, []);
  const ofMap = mapLicences();
  if (failure) return <LoadFailed message={failure} onRetry={() => void reload()} />;
  if (!licences) return <Loading />;
  return (
    <ScrollView contentContainerStyle={styles.page}>
      {[...licences, ...(ofMap ? [{ packages: 'Google Maps', text: ofMap }] : [])].map(
        ({ packages, text }) => (
          <View key={packages} style={styles.licence}>
            <Text role="heading" style={texts.label}>
              {packages}
            </Text>
            <Text style={texts.hint}>{text}</Text>
          </View>
        ),
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { gap: Spacing.lg, padding: Spacing.md },
  licence: { gap: Spacing.xs },
});
