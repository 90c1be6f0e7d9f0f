/*
 * Shows the texts for clients in titled groups, each row with its name, a badge and a preview, and
 * opens one editor sheet for the row that is tapped. The wordings belong to the parent: they come
 * in as `templates`, and the editor hands changes straight to `onSave`, so a row changes only once
 * the parent passes new ones. One set of sample values fills the previews of the rows and the
 * editor alike.
 */
import { useMemo, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import type {
  MessageTemplateMap,
  MessageTemplateType,
} from '../../../../supabase/functions/_shared/templates/templateTypes';
import { renderMessageTemplate } from '../../templates/render';
import { CLIENT_TEXT_LOCALE, sampleMessageVars } from '../../templates/words';
import { TonedLine } from '../../ui/TonedLine';
import { TemplateEditor } from './TemplateEditor';
import { TEMPLATE_GROUPS } from './templateGroups';

interface Props {
  /** The business's own wordings. */
  templates: MessageTemplateMap;
  /** Whether they have been read, and can be stored. */
  ready: boolean;
  /** True for the owner only. */
  canEdit: boolean;
  /**
   * Appears in the previews as part of the sample values.
   */
  businessName: string;
  /**
   * Decides the currency symbol of sample amounts, not the language, which is fixed by
   * `CLIENT_TEXT_LOCALE`.
   */
  country: string;
  /** Null restores the standard wording. Returns an error message, or null. */
  onSave: (type: MessageTemplateType, text: string | null) => Promise<string | null>;
}

/** Lists the texts that the app prepares for clients, and lets the owner reword them. */
export function MessageTemplatesSection({ templates, ready, canEdit, businessName, country, onSave }: Props) {
  const texts = useTextStyles();
  // `editor` stays set while the sheet slides away. `opening` counts up, so that the editor starts afresh.
  const [editor, setEditor] = useState<{ type: MessageTemplateType; opening: number; isOpen: boolean }>();
  // Rebuilt only when the name or country changes, as every row and the editor use it.
  const sample = useMemo(
    () => sampleMessageVars(CLIENT_TEXT_LOCALE, businessName, getCurrencySymbol(country)),
    [businessName, country],
  );

  // A member who isn't the owner sees only the owner warning, even if the wordings aren't ready
  // either. Rows can be tapped in both cases, as the editor then opens locked. `opening` is the
  // editor's key: the first tap gives 1, closing keeps 1 so the sheet can slide away, and the next
  // tap gives 2, which mounts a new editor with the current wording in place of the old draft.
  return (
    <View style={styles.section}>
      <Text style={texts.body}>{t('messageTemplates.intro')}</Text>
      <Text style={texts.hint}>{t('messageTemplates.defaultsLanguageNote')}</Text>
      {canEdit ? null : <TonedLine tone="warning" text={t('messageTemplates.ownerOnly')} />}
      {canEdit && !ready ? <TonedLine tone="warning" text={t('messageTemplates.notReady')} /> : null}
      {TEMPLATE_GROUPS.map(({ titleKey, types }) => (
        <Section key={titleKey} title={t(titleKey)}>
          {types.map((type) => (
            <TemplateRow
              key={type}
              name={t(`messageTemplates.types.${type}.name`)}
              isCustom={!!templates[type]}
              preview={renderMessageTemplate(type, sample, templates, CLIENT_TEXT_LOCALE)}
              onPress={() => setEditor({ type, opening: (editor?.opening ?? 0) + 1, isOpen: true })}
            />
          ))}
        </Section>
      ))}
      {editor ? (
        <TemplateEditor
          key={editor.opening}
          visible={editor.isOpen}
          type={editor.type}
          own={templates[editor.type] ?? null}
          sample={sample}
          isLocked={!ready || !canEdit}
          onSave={onSave}
          onClose={() => setEditor({ ...editor, isOpen: false })}
        />
      ) : null}
    </View>
  );
}

interface RowProps {
  name: string;
  isCustom: boolean;
  /**
   * Already filled with sample values; the row cuts it to two lines.
   */
  preview: string;
  onPress: () => void;
}

/**
 * Holds no state: whether a text is custom, and what it says, is worked out by the parent on each
 * render.
 */
function TemplateRow({ name, isCustom, preview, onPress }: RowProps) {
  const texts = useTextStyles();
  const { borderStrong } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, { borderColor: borderStrong }, pressed && styles.pressed]}
    >
      <View style={styles.head}>
        <Text style={[texts.label, styles.name]}>{name}</Text>
        <Badge
          label={t(isCustom ? 'messageTemplates.badgeCustom' : 'messageTemplates.badgeDefault')}
          tone={isCustom ? 'primary' : 'quiet'}
        />
      </View>
      <Text numberOfLines={2} style={texts.hint}>
        {preview}
      </Text>
    </Pressable>
  );
}

/**
 * `name` takes up the free width, which pushes the badge to the end of the row.
 */
const styles = StyleSheet.create({
  section: { gap: Spacing.md },
  row: { gap: Spacing.xs, padding: 12, borderWidth: 1, borderRadius: Radius.md },
  pressed: { opacity: 0.5 },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  name: { flex: 1 },
});
