import { RestError, UnknownName } from './errors.ts';
import type { Embed } from './query.ts';

export interface ForeignKey {
  name: string;
  table: string;
  target: string;
  on: ColumnPair[];
}

type ColumnPair = [own: string, theirs: string];

/** How one table's rows lead to another's. Each foreign key can be followed both ways. */
export interface Link {
  name: string;
  from: string;
  to: string;
  isToOne: boolean;
  on: ColumnPair[];
  /** The table between, for many to many: `on` above leads to its rows, and `through.on` from there to the target. */
  through?: { table: string; on: ColumnPair[] };
}

type Keys = Map<string, { isPrimary: boolean; columns: string[] }[]>;

const turned = (pairs: ColumnPair[]) => pairs.map(([own, theirs]): ColumnPair => [theirs, own]);
const ownColumns = (key: ForeignKey) => key.on.map(([own]) => own);

export function linkTables(foreignKeys: ForeignKey[], keys: Keys): Link[] {
  return foreignKeys.flatMap((key): Link[] => {
    const { name, table, target, on } = key;
    const isUnique = (keys.get(table) ?? []).some(
      ({ columns }) => columns.length === on.length && ownColumns(key).every((own) => columns.includes(own)),
    );
    const primaryKey = keys.get(table)?.find(({ isPrimary }) => isPrimary)?.columns ?? [];
    // A table joins two others when both links are part of its primary key.
    const partners = foreignKeys.filter(
      (other) =>
        other !== key &&
        other.table === table &&
        [key, other].flatMap(ownColumns).every((own) => primaryKey.includes(own)),
    );
    return [
      { name, from: table, to: target, isToOne: true, on },
      { name, from: target, to: table, isToOne: isUnique, on: turned(on) },
      ...partners.map((other) => ({
        name,
        from: target,
        to: other.target,
        isToOne: false,
        on: turned(on),
        through: { table, on: other.on },
      })),
    ];
  });
}

/** Finds the link that a request follows with `select=*,clients(name)`. Throws unless exactly one fits. */
export function findLink(links: Link[], from: string, { target, hint }: Embed): Link {
  const found = links.filter((link) => (hint ? isHinted(link, target, hint) : isTarget(link, target)));
  if (found.length === 1) return found[0]!;
  if (found.length) throw ambiguous(found, from, target);
  throw new UnknownName(
    400,
    'PGRST200',
    `Could not find a relationship between '${from}' and '${target}' in the schema cache`,
    `Searched for a foreign key relationship between '${from}' and '${target}'${hint ? ` using the hint '${hint}'` : ''} in the schema 'public', but no matches were found.`,
  );
}

// Only a key of one column can be named by its column.
const isColumn = ({ on, through }: Link, side: 0 | 1, name: string) =>
  !through && on.length === 1 && on[0]![side] === name;

const isWithinTable = ({ from, to, through }: Link) => from === to && !through;

/**
 * If a table `boxes` links to itself by `box_id`, then `boxes(…)` selects the boxes whose `box_id` is this box, and
 * `box_id(…)` the box that this one's `box_id` names.
 */
function isTarget(link: Link, target: string): boolean {
  if (isWithinTable(link)) {
    return link.isToOne ? isColumn(link, 0, target) : link.to === target;
  }
  return link.to === target || (!link.through && link.name === target) || isColumn(link, 0, target);
}

function isHinted(link: Link, target: string, hint: string): boolean {
  if (link.to !== target) return false;
  if (isWithinTable(link)) return !link.isToOne && isColumn(link, 1, hint);
  return link.through
    ? link.through.table === hint
    : link.name === hint || isColumn(link, 0, hint) || isColumn(link, 1, hint);
}

function ambiguous(found: Link[], from: string, target: string): RestError {
  const choices = found.map((link) => `'${link.to}!${link.through?.table ?? link.name}'`);
  return new RestError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${from}' and '${target}'`,
    found.map((link) => ({
      cardinality: link.through ? 'many-to-many' : link.isToOne ? 'many-to-one' : 'one-to-many',
      embedding: `${from} with ${link.to}`,
      relationship: describe(link),
    })),
    `Try changing '${target}' to one of the following: ${choices.join(', ')}. Find the desired relationship in the 'details' key.`,
  );
}

function describe({ name, from, to, on, through }: Link): string {
  if (through) return `${through.table} using ${name}`;
  const columns = (side: 0 | 1) => on.map((pair) => pair[side]).join(', ');
  return `${name} using ${from}(${columns(0)}) and ${to}(${columns(1)})`;
}
