-- Switches that turn parts of the app on and off for a whole region, without a new version of the app.
create table feature_flags (
  key text primary key,
  enabled boolean
);

select private.protect('feature_flags');
create policy "signed-in users read" on feature_flags for select using ((select auth.uid()) is not null);
