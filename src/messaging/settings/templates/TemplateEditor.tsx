/*
 * Edits one message text in a sheet, with chips that insert placeholders and a preview that
 * follows the typing. The draft lives here until it is saved; typing, chips and the reset all
 * change it through `write`, which keeps text, caret and error in step. Saving turns the draft
 * into a wording, or into null for the standard one, and closes the sheet only on success. The
 * draft is read from `own` at mounting only, so the parent must mount a new editor for each
 * opening.
 */
import { useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastSuccess } from '@/core/dialogs';
import { t, tPlural } from '@/i18n/messages';
import { findUnsupportedPlaceholders } from '../../../../supabase/functions/_shared/templates/fill';
import { smsSegmentCount } from '../../../../supabase/functions/_shared/templates/segments';
import {
  LINK_REQUIRED_TYPES,
  MAX_TEMPLATE_LENGTH,
  type MessagePlaceholder,
  type MessageTemplateType,
  type MessageVars,
  TEMPLATE_PLACEHOLDERS,
} from '../../../../supabase/functions/_shared/templates/templateTypes';
import { defaultMessageTemplate, renderMessageTemplate } from '../../templates/render';
import { CLIENT_TEXT_LOCALE } from '../../templates/words';
import { Preview } from '../../ui/Preview';
import { TonedLine } from '../../ui/TonedLine';
import { caretAt, insertPlaceholder, type Selection } from './placeholders';

interface Props {
  visible: boolean;
  type: MessageTemplateType;
  /** The business's wording; null while it uses the standard one. */
  own: string | null;
  /** Values for the preview's placeholders. */
  sample: MessageVars;
  /**
   * Makes the sheet read-only: the text can be read and the sheet closed, but not changed or
   * saved.
   */
  isLocked: boolean;
  /**
   * Resolves to an error message, which keeps the sheet open, or to null on success.
   */
  onSave: (type: MessageTemplateType, text: string | null) => Promise<string | null>;
  onClose: () => void;
}

/** The toast waits until the sheet has closed. */
const CLOSING_MS = 400;

export function TemplateEditor({ visible, type, own, sample, isLocked, onSave, onClose }: Props) {
  const texts = useTextStyles();
  const standard = defaultMessageTemplate(type, CLIENT_TEXT_LOCALE);
  // Someone without a wording of their own starts from the standard text instead of an empty
  // field.
  const [text, setText] = useState(own ?? standard);
  // A ref, as moving the caret needn't render anything. It starts at the end, so a chip tapped
  // before the field is touched appends.
  const selection = useRef<Selection>(caretAt(text.length));
  /** Set only after we have moved the caret. With a permanent `selection`, the caret jumps while the user types. */
  const [placed, setPlaced] = useState<Selection>();
  const [error, setError] = useState<string | null>(null);
  /** True after a failed save, which may still have stored the wording. So the next save is always sent. */
  const isStoredUnknown = useRef(false);
  // `isSaving` is true while the callback given to `whileSaving` runs.
  const [isSaving, whileSaving] = useBusy();
  const isOff = isLocked || isSaving;

  function write(next: string, caret?: Selection): void {
    setText(next);
    // Typing passes no caret, which leaves the field in charge of it.
    setPlaced(caret);
    setError(null);
    // Set at once, so that a second chip goes behind the first even before the field reports its
    // selection.
    if (caret) selection.current = caret;
  }

  function insert(name: MessagePlaceholder): void {
    // Replaces the selected characters. In "See you someday, ok" with 8 to 15 selected, the day
    // chip gives "See you {day}, ok" with the caret behind the placeholder.
    const next = insertPlaceholder(text, selection.current, name);
    write(next.text, next.selection);
  }

  const save = () =>
    whileSaving(async () => {
      const typed = text.trim();
      // An emptied field and the standard text, with or without blanks around it, both become
      // null. So the business goes on using the standard wording and stores no copy of it.
      const wording = typed && typed !== standard.trim() ? typed : null;
      // Nothing has changed, so the sheet closes without a request or a toast.
      if (wording === own && !isStoredUnknown.current) return onClose();
      setError(null);
      const failure = await onSave(type, wording);
      // Set on failure and cleared by the next success. It is a ref because nothing on screen
      // depends on it.
      isStoredUnknown.current = !!failure;
      // The sheet stays open with the draft untouched, so the user can try again.
      if (failure) return setError(failure);
      onClose();
      // Chosen by what was sent: a text was saved, or null brought the standard wording back.
      const done = t(wording ? 'messageTemplates.saved' : 'messageTemplates.resetDone');
      setTimeout(() => toastSuccess(done), CLOSING_MS);
    });

  function close(): void {
    // Closing waits for a running save, whose error could otherwise not be seen.
    if (!isSaving) onClose();
  }

  // Rendered from the draft rather than the saved wording, so it changes with each key.
  const preview = renderMessageTemplate(type, sample, { [type]: text }, CLIENT_TEXT_LOCALE);
  // Counted on the filled-in text, as `{day}` and the word that replaces it differ in length. The
  // same goes for the character count.
  const segments = smsSegmentCount(preview);
  const length = tPlural('messageTemplates.charCount', preview.length);
  // Looks at the draft itself, because the preview has already dropped such placeholders. They
  // only cause a warning and don't prevent saving.
  const unsupported = findUnsupportedPlaceholders(type, text);

  return (
    <Sheet
      visible={visible}
      title={t(`messageTemplates.types.${type}.name`)}
      ownCloseButton
      keyboardAware
      onClose={close}
    >
      <View style={styles.body}>
        <Text style={texts.hint}>{t(`messageTemplates.types.${type}.when`)}</Text>
        <Text style={texts.hint}>{t('messageTemplates.consentNote')}</Text>
        <InlineError message={error} variant="banner" />
        <Field
          label={t('phase6.messagePlaceholder')}
          lines={4}
          autoCorrect
          editable={!isOff}
          maxLength={MAX_TEMPLATE_LENGTH}
          value={text}
          selection={placed}
          onChangeText={(typed) => write(typed)}
          onSelectionChange={({ nativeEvent }) => {
            // Remembers where the next chip goes; tapping a chip may take the focus from the
            // field.
            selection.current = nativeEvent.selection;
            // Lets go of the caret once the field has reported a selection, so `placed` holds only
            // for the moment after an insertion or reset.
            setPlaced(undefined);
          }}
        />
        <Section title={t('messageTemplates.insertLabel')}>
          <ChipRow label={t('messageTemplates.insertLabel')}>
            {TEMPLATE_PLACEHOLDERS[type].map((name) => (
              <Chip
                key={name}
                label={`+ ${t(`messageTemplates.placeholders.${name}`)}`}
                disabled={isOff}
                onPress={() => insert(name)}
              />
            ))}
          </ChipRow>
        </Section>
        {unsupported.length ? (
          <TonedLine
            tone="warning"
            text={t('messageTemplates.unsupported', { list: unsupported.join(' ') })}
          />
        ) : null}
        {LINK_REQUIRED_TYPES.has(type) ? (
          <Text style={texts.hint}>{t('messageTemplates.linkAlwaysAdded')}</Text>
        ) : null}
        <Preview
          title={t('messageTemplates.previewLabel')}
          text={preview || t('messageTemplates.previewEmpty')}
        />
        <Text style={texts.hint}>
          {segments > 1 ? `${length} · ${t('messageTemplates.longHint', { count: segments })}` : length}
        </Text>
        <Button
          label={t('messageTemplates.save')}
          busy={isSaving}
          disabled={isLocked}
          onPress={() => void save()}
        />
        <LinkButton
          icon="refresh"
          label={t('messageTemplates.reset')}
          disabled={isOff}
          onPress={() => write(standard, caretAt(standard.length))}
        />
        <Button label={t('common.cancel')} variant="quiet" disabled={isSaving} onPress={close} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.md } });
