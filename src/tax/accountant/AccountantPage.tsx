/*
 * Lets an accountant pick one of the businesses that share their books, and shows the books
 * picked. What `findBooks` returns and what has been chosen decide between the views: an ended
 * session, loading or its failure, open books, or the list. The choice is also kept in the
 * address, so that the browser's back and forward work: a step clears the choice, and the next
 * render takes it from the address again. The search for books is repeated on a return to the page
 * and when the backend refuses a read, which is how books close after an invitation is withdrawn.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { RegionMissing } from '@/app/site/RegionMissing';
import { WithSiteSession } from '@/app/site/WithSiteSession';
import { StatusBanner } from '@/app/site/StatusBanner';
import { Button } from '@/app/ui/Button';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { Icon } from '@/app/ui/Icon';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { PickRow } from '@/app/ui/PickRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { catalogs } from '@/i18n/catalog/ofApp';
import { getCountryLabel } from '@/i18n/locale';
import { setCatalogs, t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { type Books, findBooks } from './booksData';
import { OpenBooks } from './OpenBooks';

// The app's components on this page need texts that the site's other pages don't load.
setCatalogs(catalogs);

/** Where accountants read the books of the businesses that have invited them. */
export const AccountantPage = ({ query }: { query: URLSearchParams }) => (
  <DialogProvider>
    <WithSiteSession page="accountant" query={query}>
      {(session, onEnded) => <AllBooks key={session} session={session} onEnded={onEnded} />}
    </WithSiteSession>
  </DialogProvider>
);

/**
 * Mounted with the session as its `key`, so a new session starts without the found books and the
 * choice of the former one.
 */
function AllBooks({ session, onEnded }: { session: string; onEnded: () => void }) {
  const { data: found, failure, reload } = useLoad(() => findBooks(session), [session]);
  /** While this is undefined, the code below may choose the books. */
  const [chosen, setChosen] = useState<Books | null>();
  useEffect(() => sitePage.onReturn(() => void reload()), [reload]);
  // Undefined and not null: null would hold the list on screen, while undefined makes the render
  // below consult the address.
  useEffect(() => sitePage.onStep(() => setChosen(undefined)), []);

  // State and address change together. If only the state did, a later step back or forward would
  // start from an address that doesn't match the screen. Null stands for the list.
  function choose(next: Books | null): void {
    setChosen(next);
    sitePage.stepTo(next ? `/accountant?business=${next.id}` : '/accountant');
  }

  // Null means an ended session, and undefined that nothing has loaded yet. This check must come
  // first, since `!found` is true for both.
  if (found === null) return <Ended onSignIn={onEnded} />;
  if (!found)
    return failure ? <LoadFailed message={t('clientPage.loadFailed')} onRetry={reload} /> : <Loading />;
  const { books, isPartial, isUnjoined, regions } = found;
  // With two books and the second one's id in the address, the second opens. A missing or unknown
  // id finds nothing, so the list shows and the choice stays undefined for the next load. A single
  // business in a partial answer isn't opened unless named, as the missing region may hold others.
  if (chosen === undefined) {
    const named = sitePage.address()?.searchParams.get('business');
    // A single business opens at once.
    const first = books.length === 1 && !isPartial ? books[0] : books.find(({ id }) => id === named);
    // React repeats a render that sets its own state. Then the choice is no longer undefined and
    // this block is skipped. Without the condition, setting undefined again would repeat the
    // render endlessly.
    if (first) setChosen(first);
  }
  // Books stay open if their region doesn't answer: perhaps the accountant is still allowed to read them.
  const isOpen = chosen && (books.some(({ id }) => id === chosen.id) || !regions.includes(chosen.region.url));
  // If AU's books are chosen and just UK and US answer, AU isn't in `regions` and the books stay.
  // If AU answers without them, the list below takes over.
  if (isOpen)
    return (
      <OpenBooks
        key={chosen.id}
        books={chosen}
        session={session}
        onRefused={reload}
        onLeave={books.some(({ id }) => id !== chosen.id) ? () => choose(null) : undefined}
      />
    );
  // A choice that is still set at this point belongs to a region that answered without it, hence
  // the warning. It goes when other books are chosen or the browser steps back or forward.
  return (
    <View style={styles.list}>
      {chosen ? (
        <StatusBanner standing={{ tone: 'warning', text: t('books.closed', { business: chosen.name }) }} />
      ) : null}
      {isPartial ? <RegionMissing isUnjoined={isUnjoined} onRetry={reload} onSignIn={onEnded} /> : null}
      <Choice books={books} onChoose={choose} />
    </View>
  );
}

function Choice({ books, onChoose }: { books: Books[]; onChoose: (chosen: Books) => void }) {
  const texts = useTextStyles();
  const { textSecondary } = useTheme();
  return (
    <>
      <Text role="heading" aria-level={1} style={texts.heading}>
        {t(books.length ? 'books.choose' : 'books.none')}
      </Text>
      {books.length ? null : <Text style={texts.quiet}>{t('books.noneHint')}</Text>}
      {books.map((each) => (
        <PickRow
          key={each.id}
          leading={<Icon name="briefcase-outline" size={22} color={textSecondary} />}
          title={each.name}
          hint={each.country ? getCountryLabel(each.country) : undefined}
          onPress={() => onChoose(each)}
        />
      ))}
    </>
  );
}

/**
 * Offers no retry, because the same session would be refused again: the way on is a new sign-in.
 */
function Ended({ onSignIn }: { onSignIn: () => void }) {
  const texts = useTextStyles();
  return (
    <View style={styles.list}>
      <Text role="alert" style={texts.heading}>
        {t('books.ended')}
      </Text>
      <Button label={t('siteSignIn.signInAgain')} onPress={onSignIn} />
    </View>
  );
}

const styles = StyleSheet.create({
  list: { alignSelf: 'center', width: '100%', maxWidth: 560, gap: Spacing.md, paddingTop: Spacing.lg },
});
