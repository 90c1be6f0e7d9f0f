-- Setups of a business's own card account that an owner has begun on the card processor's pages. When the
-- browser comes back from there, it isn't signed in, but brings the row's id, which works once. Only the
-- server reaches this table.
create table account_setups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  -- "linked": somebody in that browser has let us use the account. The owner who began the setup has to
  -- claim it in the app.
  via text not null check (via in ('hosted', 'linking', 'linked')),
  stripe_account_id text check ((stripe_account_id is not null) = (via = 'linked')),
  -- The setup was begun in the web app, which a deep link can't open.
  is_from_site boolean not null default false,
  created_at timestamptz not null default now()
);
create index on account_setups (user_id);

select private.protect('account_setups');
