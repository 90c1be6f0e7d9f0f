import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { boldText, Colors, Radius, Spacing } from '@/app/ui/theme';
import type { RenderedContract } from '../../../../supabase/functions/_shared/contracts/render';

interface Props {
  logo?: ReactNode;
  rendered: Pick<RenderedContract, 'title' | 'sections' | 'acceptanceText'>;
  pdfName: string | null;
  /** Stands where the client signs. */
  footer: ReactNode;
}

/** The law wants the notice in bold type (16 CFR 429.1). */
const BOLD_SECTIONS = ['NOTICE OF CANCELLATION', 'AVISO DE CANCELACIÓN'];

/** A contract as its client reads it. It doesn't scroll by itself. */
export const ContractPaper = ({ logo, rendered, pdfName, footer }: Props) => (
  <View role="article" style={paperStyles.page}>
    {logo}
    <Text role="heading" style={paperStyles.title}>
      {rendered.title}
    </Text>
    {rendered.sections.map(({ heading, paragraphs }, index) => (
      <View key={index} style={paperStyles.section}>
        <Text role="heading" style={paperStyles.heading}>
          {heading}
        </Text>
        {paragraphs.map((paragraph, place) => (
          <Text
            selectable
            key={place}
            style={BOLD_SECTIONS.includes(heading) ? paperStyles.boldBody : paperStyles.body}
          >
            {paragraph}
          </Text>
        ))}
      </View>
    ))}
    {pdfName ? (
      <View style={paperStyles.pdf}>
        <Text numberOfLines={1} style={paperStyles.pdfName}>
          {pdfName}
        </Text>
      </View>
    ) : null}
    <View style={paperStyles.signing}>
      <Text selectable style={paperStyles.boldBody}>
        {rendered.acceptanceText}
      </Text>
      {footer}
    </View>
  </View>
);

const body = { fontSize: 14, lineHeight: 20, color: Colors.textPrimary };

// Paper is white in the dark theme too.
export const paperStyles = StyleSheet.create({
  page: {
    gap: Spacing.md,
    padding: Spacing.md,
    borderWidth: 1,
    borderColor: Colors.border,
    borderRadius: Radius.md,
    backgroundColor: Colors.white,
  },
  title: { ...boldText(18), color: Colors.textPrimary },
  section: { gap: Spacing.xs },
  heading: { ...boldText(15), color: Colors.textPrimary },
  body,
  boldBody: { ...body, fontWeight: '700' },
  pdf: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    paddingVertical: Spacing.sm,
    paddingHorizontal: Spacing.md,
    borderRadius: Radius.xl,
    backgroundColor: Colors.infoBg,
  },
  pdfName: { fontSize: 14, color: Colors.primaryDark },
  signing: {
    gap: Spacing.sm,
    paddingTop: Spacing.md,
    borderTopWidth: 1,
    borderTopColor: Colors.border,
  },
  signLine: {
    marginVertical: Spacing.sm,
    paddingBottom: Spacing.xs,
    borderBottomWidth: 1,
    borderBottomColor: Colors.borderStrong,
    fontSize: 13,
    color: Colors.textSecondary,
  },
});
