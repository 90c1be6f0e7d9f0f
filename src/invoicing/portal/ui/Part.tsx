import { type ReactNode, useState } from 'react';
import { Text } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';

interface Props {
  title: string;
  rows: ReactNode[];
  /** Shown if there are no rows. Without it, the part is left out. */
  empty?: string;
  mostAtFirst?: number;
}

export function Part({ title, rows, empty, mostAtFirst = Infinity }: Props) {
  const texts = useTextStyles();
  const [showsAll, setShowsAll] = useState(false);
  if (!rows.length && !empty) return null;
  return (
    <Section level={2} title={title}>
      {rows.length ? (
        rows.slice(0, showsAll ? Infinity : mostAtFirst)
      ) : (
        <Text style={texts.quiet}>{empty}</Text>
      )}
      {rows.length > mostAtFirst && !showsAll ? (
        <LinkButton
          label={t('portal.showMore', { count: rows.length - mostAtFirst })}
          onPress={() => setShowsAll(true)}
        />
      ) : null}
    </Section>
  );
}
