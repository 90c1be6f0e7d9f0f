export * from '../../supabase/functions/_shared/states';
