import { StyleSheet, Text, View } from 'react-native';
import { BusinessLogo } from '@/app/site/BusinessLogo';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { PortalClient } from '../../../../supabase/functions/client-portal/wire';
import type { FoundBusiness } from '../portalData';
import { AutopayPart } from './AutopayPart';
import { DocumentRow } from './DocumentRow';

import { VisitRow } from './VisitRow';

interface Props {
  session: string;
  business: FoundBusiness;
  reload: () => Promise<void>;
}

/** All that concerns a business's client, or its several clients with the same address. */
export function BusinessPaper({ session, business, reload }: Props) {
  const styles = useThemedStyles(makeStyles);
  const texts = useTextStyles();
  const { name, phone, logo, clients } = business;
  return (
    <View style={styles.paper}>
      <BusinessLogo uri={logo} name={name} />
      <View>
        <Text role="heading" aria-level={1} style={texts.heading}>
          {name}
        </Text>
        {phone ? <Text style={texts.hint}>{phone}</Text> : null}
      </View>
      {clients.map((client) => (
        <View key={client.id} style={[styles.client, clients.length > 1 && styles.oneOfSeveral]}>
          {clients.length > 1 ? (
            <Text role="heading" aria-level={2} style={texts.title}>
              {client.name}
            </Text>
          ) : null}
          <Documents client={client} business={name} />
          <Section title={t('portal.visits')}>
            {client.visits.length ? (
              client.visits.map((visit) => <VisitRow key={visit.id} visit={visit} />)
            ) : (
              <Text style={texts.quiet}>{t('portal.noVisits')}</Text>
            )}
          </Section>
          <AutopayPart session={session} business={business} client={client} reload={reload} />
          {client.paid.length > 0 && (
            <Section title={t('portal.paid')}>
              {client.paid.map((invoice) => (
                <DocumentRow key={invoice.id} document={invoice} business={name} />
              ))}
            </Section>
          )}
        </View>
      ))}
    </View>
  );
}

/** What waits for the client. */
function Documents({ client: { owed, quotes }, business }: { client: PortalClient; business: string }) {
  const texts = useTextStyles();
  return (
    <>
      <Section title={t('portal.owed')}>
        {owed.length ? (
          owed.map((invoice) => <DocumentRow key={invoice.id} document={invoice} business={business} />)
        ) : (
          <Text style={texts.quiet}>{t('portal.nothingOwed')}</Text>
        )}
      </Section>
      {quotes.length > 0 && (
        <Section title={t('portal.quotes')}>
          {quotes.map((quote) => (
            <DocumentRow key={quote.id} document={quote} business={business} />
          ))}
        </Section>
      )}
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    paper: {
      gap: Spacing.lg,
      padding: Spacing.lg,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
      ...Shadows.card,
    },
    client: { gap: Spacing.lg },
    oneOfSeveral: { paddingTop: Spacing.lg, borderTopWidth: 1, borderColor: colors.border },
  });
