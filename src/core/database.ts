export type * from '../../supabase/functions/_shared/database';
