import { StyleSheet } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';

/** Leads to the portal, which lists the client's invoices, quotes and visits. */
export const PortalLink = () => (
  <LinkButton label={t('portal.seeAll')} onPress={() => sitePage.goTo('/portal')} style={styles.link} />
);

const styles = StyleSheet.create({ link: { alignSelf: 'center' } });
