import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { getCachedCountry, isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import { MOST_MESSAGE_LETTERS, MOST_NOTE_LETTERS } from '../../../../supabase/functions/_shared/mail/wire';
import { Preview } from '../../ui/Preview';
import { MessageTemplatesSection } from '../../settings/templates/MessageTemplatesSection';
import { chooseTemplate, goToStep } from '../moves';
import { saveLegacyTemplate, saveTemplate } from '../saveTemplate';
import { isSavable, offeredTemplates, TEMPLATE_LABELS } from '../templates';
import { type Draft, STEP, type StepProps } from '../types';
import { bookingPreview, emailPreview, senderName, textPreview } from '../words';

export function WhatStep({ store, draft }: StepProps) {
  const { template, channel, isBookingTemplate, isSavingTemplate } = draft;
  const [isManaging, setIsManaging] = useState(false);
  const texts = useTextStyles();

  return (
    <>
      <Section
        title={t('phase6.what')}
        aside={
          isOwner() ? (
            <LinkButton label={t('phase6.manageSavedTexts')} onPress={() => setIsManaging(!isManaging)} />
          ) : null
        }
      >
        {isManaging ? (
          <MessageTemplatesSection
            templates={draft.savedTexts}
            // The name is known once the profile has been read.
            ready={!!draft.businessName}
            canEdit={isOwner()}
            businessName={draft.businessName}
            country={getCachedCountry() ?? 'AU'}
            onSave={(type, text) => saveLegacyTemplate(store, type, text)}
          />
        ) : null}
        <ChipRow label={t('phase6.what')}>
          {offeredTemplates(draft).map((id) => (
            <Chip
              key={id}
              label={t(TEMPLATE_LABELS[id])}
              selected={id === template}
              onPress={() => chooseTemplate(store, id)}
            />
          ))}
        </ChipRow>
        {channel === 'email' ? (
          <Text style={texts.hint}>
            {isBookingTemplate
              ? t('phase6.bookingSubject')
              : t('phase6.fixedSubject', { name: senderName(draft) })}
          </Text>
        ) : null}
        {template === 'blank' ? (
          <Text style={texts.hint}>{t('phase6.blankHint')}</Text>
        ) : (
          <Field
            label={t(isBookingTemplate ? 'phase6.optionalNote' : 'phase6.messagePlaceholder')}
            lines={4}
            autoCorrect
            maxLength={isBookingTemplate ? MOST_NOTE_LETTERS : MOST_MESSAGE_LETTERS}
            value={draft.body}
            onChangeText={(body) => store.set({ body, isTyped: true })}
          />
        )}
        {isOwner() && isSavable(template) ? (
          <LinkButton
            label={t(isSavingTemplate ? 'phase6.sending' : 'phase6.saveTemplate')}
            disabled={isSavingTemplate}
            onPress={() => void saveTemplate(store)}
          />
        ) : null}
        <InlineError message={draft.templateError} />
      </Section>
      <Preview {...previewOf(draft)} />
      <Button label={t('common.next')} onPress={() => goToStep(store, STEP.send)} />
    </>
  );
}

function previewOf(draft: Draft) {
  if (draft.isBookingTemplate) return { title: t('phase6.bookingSummary'), text: bookingPreview(draft) };
  if (draft.channel === 'email') return { title: t('phase6.emailDraftPreview'), text: emailPreview(draft) };
  return { title: t('phase6.preview'), text: textPreview(draft) };
}
