import { StyleSheet, Text, View } from 'react-native';
import { BusinessLogo } from '@/app/site/BusinessLogo';
import { Paper } from '@/app/site/Paper';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { PortalInvoice, PortalQuote } from '../../../../supabase/functions/client-portal/wire';
import type { FoundBusiness } from '../portalData';
import { AutopayPart } from './AutopayPart';
import { DocumentRow } from './DocumentRow';
import { Part } from './Part';
import { VisitRow } from './VisitRow';

/** How many visits and paid invoices are listed until the client asks for more. */
const MOST_AT_FIRST = 3;

interface Props {
  session: string;
  business: FoundBusiness;
  reload: () => Promise<void>;
}

/** One business's clients who have this e-mail address, usually just one. */
export function BusinessPaper({ session, business, reload }: Props) {
  const styles = useThemedStyles(makeStyles);
  const texts = useTextStyles();
  const { name, phone, since, logo, clients } = business;
  const documents = (all: (PortalInvoice | PortalQuote)[]) =>
    all.map((document) => <DocumentRow key={document.id} document={document} business={name} />);
  return (
    <Paper style={styles.paper}>
      <BusinessLogo uri={logo} name={name} />
      <View>
        <Text role="heading" aria-level={1} style={texts.heading}>
          {name}
        </Text>
        {phone ? <Text style={texts.hint}>{phone}</Text> : null}
        <Text style={texts.hint}>{t('portal.since', { day: since })}</Text>
      </View>
      {clients.map((client) => (
        <View key={client.id} style={[styles.client, clients.length > 1 && styles.oneOfSeveral]}>
          {clients.length > 1 ? (
            <Text role="heading" aria-level={1} style={texts.title}>
              {client.name}
            </Text>
          ) : null}
          <Part title={t('portal.owed')} rows={documents(client.owed)} empty={t('portal.nothingOwed')} />
          <Part title={t('portal.quotes')} rows={documents(client.quotes)} />
          <Part
            title={t('portal.visits')}
            rows={client.visits.map((visit) => (
              <VisitRow key={visit.id} visit={visit} />
            ))}
            empty={t('portal.noVisits')}
            mostAtFirst={MOST_AT_FIRST}
          />
          <AutopayPart session={session} business={business} client={client} reload={reload} />
          <Part title={t('portal.paid')} rows={documents(client.paid)} mostAtFirst={MOST_AT_FIRST} />
        </View>
      ))}
    </Paper>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    paper: { gap: Spacing.lg },
    client: { gap: Spacing.lg },
    oneOfSeveral: { paddingTop: Spacing.lg, borderTopWidth: 1, borderColor: colors.border },
  });
