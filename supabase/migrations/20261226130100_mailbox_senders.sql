-- An owner's own mailbox, through which their e-mails go out. `keys` is encrypted.
create table mailbox_senders (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  kind text not null check (kind in ('gmail', 'microsoft')),
  email text not null,
  status text not null default 'active' check (status in ('active', 'needs_reconnect')),
  keys text not null,
  last_used_at timestamptz,
  -- When we last couldn't tell whether the mailbox had sent a mail
  doubted_at timestamptz,
  created_at timestamptz not null default now(),
  unique (user_id, kind)
);
-- Without a policy, only the server reaches this table.
select private.protect('mailbox_senders');
