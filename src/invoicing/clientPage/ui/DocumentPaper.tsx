import type { ReactNode } from 'react';
import { StyleSheet, Text, type TextStyle, View } from 'react-native';
import { BusinessLogo } from '@/app/site/BusinessLogo';
import { Paper } from '@/app/site/Paper';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { ClientDocument, Entry } from '../../../../supabase/functions/_shared/documents/wire';

interface Props {
  document: ClientDocument;
  logo: string | null;
  /** The button to pay or to accept. */
  children: ReactNode;
}

export function DocumentPaper({ document, logo, children }: Props) {
  const { title, from, to, facts, lines, breakdown, total, sections } = document;
  const styles = useThemedStyles(makeStyles);
  const texts = useTextStyles();
  const entry = ({ label, value }: Entry, style: TextStyle) => (
    <View key={label} style={styles.row}>
      <Text style={style}>{label}</Text>
      <Text style={[style, styles.value]}>{value}</Text>
    </View>
  );
  // A quote is accepted with its terms, so they stand before the button.
  const isActionLast = document.kind === 'quote';

  return (
    <Paper>
      <BusinessLogo uri={logo} name={from.name} />
      <View>
        <Text role="heading" aria-level={1} style={texts.hint}>
          {title}
        </Text>
        <Text style={texts.heading}>{from.name}</Text>
        <Text style={texts.hint}>{from.details.join('\n')}</Text>
      </View>

      <View style={styles.parties}>
        <View style={styles.half}>
          <Text style={texts.hint}>{to.label}</Text>
          <Text style={texts.label}>{to.name}</Text>
          <Text style={texts.hint}>{to.details.join('\n')}</Text>
        </View>
        <View style={styles.half}>{facts.map((fact) => entry(fact, texts.hint))}</View>
      </View>

      <View style={styles.lines}>
        {lines.map(({ description, detail, amount }, index) => (
          <View key={index} style={[styles.row, styles.line]}>
            <View style={styles.description}>
              <Text style={texts.body}>{description}</Text>
              {detail ? <Text style={texts.hint}>{detail}</Text> : null}
            </View>
            <Text style={texts.body}>{amount}</Text>
          </View>
        ))}
      </View>
      <View style={styles.block}>
        {breakdown.map((part) => entry(part, texts.quiet))}
        {entry(total, texts.heading)}
      </View>

      {!isActionLast && children}
      {sections.map(({ heading, paragraphs }) => (
        <View key={heading} style={styles.block}>
          <Text role="heading" aria-level={2} style={texts.label}>
            {heading}
          </Text>
          {paragraphs.map((paragraph) => (
            <Text key={paragraph} style={texts.body}>
              {paragraph}
            </Text>
          ))}
        </View>
      ))}
      {isActionLast && children}
    </Paper>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    parties: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.xl, rowGap: Spacing.md },
    half: { flexGrow: 1, flexBasis: 240 },
    block: { gap: Spacing.xs },
    row: { flexDirection: 'row', justifyContent: 'space-between', gap: Spacing.md },
    value: { flex: 1, textAlign: 'right' },
    lines: { borderTopWidth: 1, borderColor: colors.border },
    line: { paddingVertical: Spacing.sm, borderBottomWidth: 1, borderColor: colors.border },
    description: { flex: 1 },
  });
