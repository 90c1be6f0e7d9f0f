export type * from '../../supabase/functions/_shared/database';

type Trimmed<Text> = Text extends ` ${infer Rest}` | `\n${infer Rest}` ? Trimmed<Rest> : Text;
/** The names in a list of columns, as `select` takes it. */
export type ColumnsOf<List> = List extends `${infer First},${infer Rest}`
  ? Trimmed<First> | ColumnsOf<Rest>
  : Trimmed<List>;
