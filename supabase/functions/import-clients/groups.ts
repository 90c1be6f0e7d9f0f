import type { ImportChanges, ImportGroup } from './wire.ts';
import { additionsOf, bestName, bestPlaced, type Additions } from './additions.ts';
import { clustersOf } from './matching/clusters.ts';
import { judged, type Finding } from './matching/judge.ts';
import { matcherOf, type KnownClient, type Match } from './matching/knownClients.ts';
import type { Model } from '../_shared/model.ts';
import { shownAddress, type ClientRecord } from './records.ts';
import type { Texts } from './texts.ts';
import { distinct } from './words.ts';

/** A group as it is stored in the session. */
export interface Group {
  shown: ImportGroup;
  records: ClientRecord[];
  /** What an update writes. The owner sees the same in `shown`. */
  update: Additions | null;
}

export function groupsByRules(records: ClientRecord[], clients: KnownClient[], texts: Texts): Group[] {
  const matchOf = matcherOf(clients);
  return clustersOf(records).map((cluster) => groupOf({ cluster, match: matchOf(cluster.flat()) }, texts));
}

/** Null when the model fails. */
export async function groupsByModel(
  records: ClientRecord[],
  clients: KnownClient[],
  texts: Texts,
  model: Model,
): Promise<Group[] | null> {
  const findings = await judged(clustersOf(records), matcherOf(clients), model).catch((error: unknown) => {
    console.warn('The matching model failed:', String(error));
  });
  return findings?.map((finding) => groupOf(finding, texts)) ?? null;
}

/** Compares the groups of new clients with `clients`, and returns all groups. Null if none matches. */
export function rematchedGroups(clients: KnownClient[], groups: Group[], texts: Texts): Group[] | null {
  const matchOf = matcherOf(clients);
  const checked = groups.map((group) => {
    const { shown, records } = group;
    const match = shown.kind === 'new' && matchOf(records);
    if (!match || match.likeness.grade === 'hint') return group;
    return groupOf(
      { cluster: shown.check_merge ? records.map((record) => [record]) : [records], match },
      texts,
    );
  });
  return checked.some((group, i) => group !== groups[i]) ? checked : null;
}

function groupOf({ cluster, match }: Finding, texts: Texts): Group {
  const records = cluster.flat();
  const ofNew = additionsOf(records, texts);
  const { phones, email, properties } = ofNew;
  const placed = bestPlaced(records);
  const update = match && additionsOf(records, texts, match.client);
  const kind = !match ? 'new' : ['certain', 'judged'].includes(match.standing) ? 'update' : 'maybe';
  // The app shows one visit pattern, whether the group is new or updates a client.
  const { weekday, frequency_days } = kind === 'update' && update ? update : ofNew;
  const no_address = !placed?.place && !(kind === 'update' && match?.client.shown.address_text);
  const shown: ImportGroup = {
    group_id: records[0]!.id,
    kind,
    name: bestName(records),
    formatted_address: placed?.place?.formatted ?? null,
    address_text: placed?.address ?? null,
    phones,
    email,
    weekday,
    frequency_days,
    sources: distinct(records.map(({ source }) => source)),
    check_merge: cluster.length > 1,
    record_ids: records.map(({ id }) => id),
    members: records.map(memberOf),
    no_address,
    reason: [
      ...reasonsFor(match, texts),
      ...(no_address && placed ? [texts.notOnMap] : []),
      ...(!match && properties.length ? [texts.furtherAddresses(addressesOf(properties))] : []),
    ].join(' '),
    existing_client_id: match?.client.id ?? null,
    existing: match?.client.shown ?? null,
    changes: match && update && changesOf(update, match.client),
  };
  return { shown, records, update: update && { ...update, weekday, frequency_days } };
}

const memberOf = (record: ClientRecord) => ({
  id: record.id,
  name: record.name,
  address: shownAddress(record) || null,
  weekday: record.weekday,
  frequency_days: record.frequency_days,
});

function reasonsFor(match: Match | null, texts: Texts): string[] {
  if (!match) return [texts.noMatch];
  const { likeness, standing } = match;
  const reasons = [likeness.name, ...likeness.shared].map((key) => texts[key]);
  if (standing === 'one of several') return [texts.several, ...reasons];
  return standing === 'judged' ? [texts.judgedSame, ...reasons] : reasons;
}

const addressesOf = (locations: Pick<Additions, 'address_text'>[]): string =>
  locations.flatMap(({ address_text }) => address_text ?? []).join('; ');

function changesOf(update: Additions, client: KnownClient): ImportChanges {
  const { phones, email, note } = update;
  const phone = client.phones.length ? null : (phones[0] ?? null);
  return {
    phone,
    add_phones: phones.filter((other) => other !== phone),
    email,
    address_text: addressesOf([update, ...update.properties]) || null,
    note_line: note,
  };
}
