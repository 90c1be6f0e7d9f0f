import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import type { AppUpdateNotice } from '@/app/help/appUpdates';

const MOST_NOTES = 20;

/** What is new in the app, newest first. It can be read before anybody signs in. */
export const fetchUpdateNotes = async (): Promise<AppUpdateNotice[]> =>
  dataOf(
    getClient()
      .from('app_updates')
      .select('id, title, body, published_at, cta_label, cta_url')
      .eq('is_active', true)
      .order('published_at', { ascending: false })
      .limit(MOST_NOTES),
  );
