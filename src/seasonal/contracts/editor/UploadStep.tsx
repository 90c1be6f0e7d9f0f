/*
 * Renders the form for a contract that is the business's own PDF: hints, a card that picks the
 * file, and the few details the app must know besides. There are no price or schedule choices as
 * in the template step. Values are read from the composer, and edits go back to it through change.
 */
import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { Field } from '@/app/ui/Field';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ContractLanguageChoice, SellerSignature, ServiceAddress, StartDate } from './fields';
import { MOST_TITLE_LETTERS } from './pdf';
import { StepBody } from './StepBody';
import type { Composer } from './useComposer';

/** The details that the app needs of the business's own PDF. */
export function UploadStep({ composer }: { composer: Composer }) {
  // The card is titled with the picked document's name, else the saved upload's title, else a
  // prompt; hasPdf alone decides its icon and detail line. Only for Ohio does the user see the
  // start date and signature. uploadTerms writes form.startDate in either case, so elsewhere the
  // date that the form began with goes into the terms.
  const { form, change, plan, documentName, savedUpload, hasPdf, isForSeason } = composer;
  const { hint } = useTextStyles();
  return (
    <StepBody>
      <View style={{ gap: Spacing.sm }}>
        <Text style={hint}>{t('contracts.uploadExplainer')}</Text>
        <Text style={hint}>{t('contracts.sameLanguageNotice')}</Text>
        <Text style={hint}>{t('contracts.cancelNoticeHint')}</Text>
        {plan && !isForSeason ? <Text style={hint}>{t('contracts.uploadNoPlanLink')}</Text> : null}
      </View>
      <ChoiceCard
        icon={hasPdf ? 'document-attach' : 'folder-open'}
        title={documentName ?? savedUpload?.title ?? t('contracts.choosePdf')}
        detail={t(hasPdf ? 'contracts.changePdf' : 'contracts.pdfLimit')}
        onPress={() => void composer.choosePdf()}
      />
      <Section title={t('contracts.titleLabel')}>
        <Field
          label={t('contracts.titleLabel')}
          placeholder={t('contracts.titlePlaceholder')}
          autoCapitalize="sentences"
          maxLength={MOST_TITLE_LETTERS}
          value={form.title}
          onChangeText={(title) => change({ title })}
        />
      </Section>
      <ServiceAddress composer={composer} />
      {composer.state === 'OH' ? (
        <>
          <StartDate composer={composer} />
          <SellerSignature composer={composer} />
        </>
      ) : null}
      <ContractLanguageChoice composer={composer} />
      <Button label={t('contracts.reviewContract')} busy={composer.isReviewing} onPress={composer.review} />
    </StepBody>
  );
}
