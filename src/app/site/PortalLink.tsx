import { StyleSheet } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';

/** From a page about one thing to the page with all that a client has with a business. */
export const PortalLink = () => (
  <LinkButton label={t('portal.seeAll')} onPress={() => sitePage.goTo('/portal')} style={styles.link} />
);

const styles = StyleSheet.create({ link: { alignSelf: 'center' } });
