/*
 * Looks up the link from the address, shows whether the client still gets the e-mails, and lets
 * them stop or restart these with one button. `link` has three states that steer the page:
 * undefined while there is no answer, null for a link that leads nowhere, and otherwise the
 * business with the client's current choice. After each change the link is read again, so the page
 * shows what the server has stored.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { BusinessLogo } from '@/app/site/BusinessLogo';
import { Paper } from '@/app/site/Paper';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { findLink, setUnsubscribed } from './unsubscribeData';

/**
 * The page where clients unsubscribe from e-mails that a business writes itself. Opening it isn't enough, as mail
 * scanners open links too.
 */
export function UnsubscribePage({ query }: { query: URLSearchParams }) {
  // Without a token the lookup runs with an empty one, so there is no separate case for it.
  const token = query.get('t') ?? '';
  const { data: link, failure, reload } = useLoad(() => findLink(token), [token]);
  const [hasFailed, setHasFailed] = useState(false);
  const [isBusy, whileBusy] = useBusy();
  const texts = useTextStyles();
  const title = link ? t('unsubscribe.title', { business: link.business }) : t('unsubscribe.notFound');
  useEffect(() => {
    // Until there is an answer, `title` holds the "not found" text, which must not appear as the
    // page's title during loading.
    if (link !== undefined) sitePage.setTitle(title);
  }, [link, title]);

  const change = () =>
    whileBusy(async () => {
      if (!link) return;
      // The new state is the opposite of the one shown. `link` also carries the backend that knew
      // the token, so the change goes to the same region. An error and an answer without a link
      // both end as null, which counts as failed.
      const changed = await setUnsubscribed(link, token, !link.isUnsubscribed).catch(() => null);
      setHasFailed(!changed);
      // Runs after a failure too: the request may have reached the server although its answer got
      // lost.
      await reload();
    });

  // Compares with undefined, as null is an answer and has its own text below. The full-page
  // failure is for a first load without a result; with a link on the page, a failed change shows
  // above the button.
  if (link === undefined)
    return failure ? (
      <LoadFailed message={t('clientPage.loadFailed')} onRetry={() => void reload()} />
    ) : (
      <Loading />
    );
  return (
    <View style={styles.page}>
      {link ? <BusinessLogo uri={link.logo} name={link.business} /> : null}
      <Paper>
        <Text role="heading" aria-level={1} style={texts.heading}>
          {title}
        </Text>
        {link ? (
          <>
            <Text role="status" style={texts.body}>
              {t(link.isUnsubscribed ? 'unsubscribe.stopped' : 'unsubscribe.question', {
                business: link.business,
                email: link.email,
              })}
            </Text>
            <Text style={texts.quiet}>{t('unsubscribe.stays')}</Text>
            <InlineError message={hasFailed ? t('unsubscribe.failed') : null} />
            <Button
              label={t(link.isUnsubscribed ? 'unsubscribe.start' : 'unsubscribe.stop')}
              variant={link.isUnsubscribed ? 'quiet' : 'main'}
              busy={isBusy}
              onPress={() => void change()}
            />
          </>
        ) : (
          <Text style={texts.body}>{t('unsubscribe.notFoundHint')}</Text>
        )}
      </Paper>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { alignSelf: 'center', width: '100%', maxWidth: 460, gap: Spacing.md },
});
