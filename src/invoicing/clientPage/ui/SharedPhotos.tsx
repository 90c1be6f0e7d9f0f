import { Image, Pressable, StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';

export function SharedPhotos({ photos }: { photos: string[] }) {
  const texts = useTextStyles();
  return (
    <>
      <Text role="heading" aria-level={2} style={texts.label}>
        {t('clientPage.photos')}
      </Text>
      <View style={styles.grid}>
        {photos.map((uri, index) => (
          <Pressable
            key={uri}
            role="link"
            aria-label={t('clientPage.photo', { number: index + 1 })}
            onPress={() => sitePage.goTo(uri)}
          >
            <Image source={{ uri }} style={styles.photo} />
          </Pressable>
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
  photo: { width: 160, height: 160, borderRadius: Radius.md },
});
