import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { FieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Section } from '@/app/ui/Section';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { canPickDocuments } from '@/platform/documents';
import { addFileSource, addPhotoSource, addTextSource, removeSource } from '../adding';
import { handleExtract } from '../flow';
import { MAX_PASTED_LENGTH } from '../limits';
import type { ImportState, ImportStore } from '../store';
import { FooterBar } from '@/app/ui/FooterBar';
import { PickButton, TabBtn } from './sourceButtons';
import { SourceChip } from './SourceChip';

interface Props {
  store: ImportStore;
  state: ImportState;
}

const TABS = [
  { tab: 'text', icon: 'clipboard-outline', labelKey: 'clients.tabPaste', Body: PasteTab },
  { tab: 'file', icon: 'document-outline', labelKey: 'clients.tabFile', Body: FileTab },
  { tab: 'photo', icon: 'camera-outline', labelKey: 'clients.photoLabel', Body: PhotoTab },
] as const;

export function InputPhase({ store, state }: Props) {
  const { textSecondary } = useTheme();
  const { sources } = state;
  const tabs = TABS.filter(({ tab }) => tab !== 'file' || canPickDocuments());
  const active = tabs.find(({ tab }) => tab === state.tab);
  const toRead = sources.length + (state.pastedText.trim() ? 1 : 0);

  return (
    <>
      <FieldScrollView contentContainerStyle={styles.content}>
        <Text style={[styles.blurb, { color: textSecondary }]}>{t('clients.importBlurb')}</Text>
        <View role="tablist" style={styles.row}>
          {tabs.map(({ tab, icon, labelKey }) => (
            <TabBtn
              key={tab}
              icon={icon}
              label={t(labelKey)}
              isActive={tab === state.tab}
              onPress={() => store.set({ tab })}
            />
          ))}
        </View>
        {active ? <active.Body store={store} state={state} /> : null}
        {sources.length ? (
          <Section title={t('clients.sourcesToImport')}>
            {sources.map((source) => (
              <SourceChip key={source.id} source={source} onRemove={() => removeSource(store, source.id)} />
            ))}
          </Section>
        ) : null}
      </FieldScrollView>
      <FooterBar>
        <Button
          label={toRead ? tPlural('clients.readSourcesCta', toRead) : t('clients.readSourcesCtaEmpty')}
          disabled={!toRead}
          busy={state.isAdding}
          onPress={() => handleExtract(store)}
        />
      </FooterBar>
    </>
  );
}

function PasteTab({ store, state: { pastedText } }: Props) {
  const isEmpty = !pastedText.trim();
  return (
    <View style={styles.column}>
      <Field
        label={t('clients.importPastePlaceholder')}
        lines={5}
        maxHeight={200}
        maxLength={MAX_PASTED_LENGTH}
        autoCapitalize="none"
        value={pastedText}
        onChangeText={(text) => store.set({ pastedText: text })}
      />
      <Button
        variant={isEmpty ? 'quiet' : 'main'}
        label={t('clients.addToImport')}
        disabled={isEmpty}
        onPress={() => addTextSource(store)}
      />
    </View>
  );
}

function FileTab({ store, state }: Props) {
  return (
    <View style={styles.row}>
      <PickButton
        icon="document-attach-outline"
        label={t('clients.importChooseFile')}
        disabled={state.isAdding}
        onPress={() => addFileSource(store)}
      />
    </View>
  );
}

function PhotoTab({ store, state }: Props) {
  return (
    <View style={styles.row}>
      <PickButton
        icon="camera-outline"
        label={t('clients.importTakePhoto')}
        disabled={state.isAdding}
        onPress={() => addPhotoSource(store, 'camera')}
      />
      <PickButton
        icon="images-outline"
        label={t('clients.importFromGallery')}
        disabled={state.isAdding}
        onPress={() => addPhotoSource(store, 'gallery')}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: Spacing.md, padding: Spacing.md },
  blurb: { fontSize: 15, lineHeight: 21 },
  row: { flexDirection: 'row', gap: Spacing.sm },
  column: { gap: Spacing.sm },
});
