import { Text } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { nameOf } from '../editorData';
import type { JobEditor } from '../useJobEditor';

export function CrewSections({ editor: { edit, change, team } }: { editor: JobEditor }) {
  const texts = useTextStyles();
  const { assignedTo, helperId } = edit;
  if (!team.length) return null;
  return (
    <>
      <Section title={t('jobCard.assignedToLabel')}>
        <ChipRow label={t('jobCard.assignedToLabel')}>
          {team.map((member) => (
            <Chip
              key={member.id}
              label={nameOf(member)}
              selected={member.user_id === assignedTo}
              onPress={() => change({ assignedTo: member.user_id })}
            />
          ))}
          {assignedTo ? (
            <Chip
              tone="danger"
              label={t('jobCard.unassign')}
              onPress={() => change({ assignedTo: null, helperId: null, isHelperKnown: true })}
            />
          ) : null}
        </ChipRow>
      </Section>
      {assignedTo ? (
        <Section title={t('jobCard.helperSectionLabel')}>
          <ChipRow label={t('jobCard.helperSectionLabel')}>
            {team
              .filter(({ user_id }) => user_id !== assignedTo)
              .map((member) => {
                const isHelper = member.user_id === helperId;
                return (
                  <Chip
                    key={member.id}
                    label={nameOf(member)}
                    selected={isHelper}
                    onPress={() =>
                      change({ helperId: isHelper ? null : member.user_id, isHelperKnown: true })
                    }
                  />
                );
              })}
            {helperId ? (
              <Chip
                tone="danger"
                label={t('jobCard.noHelper')}
                onPress={() => change({ helperId: null, isHelperKnown: true })}
              />
            ) : null}
          </ChipRow>
          <Text style={texts.hint}>{t('jobCard.helperHint')}</Text>
        </Section>
      ) : null}
    </>
  );
}
