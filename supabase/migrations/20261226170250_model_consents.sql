-- Whether a member lets us send their files and questions to the company whose model reads them. Only the
-- server reaches this table. `model-consent` writes it, and no function asks the model for a member who
-- hasn't agreed.
create table model_consents (
  user_id uuid primary key references profiles on delete cascade deferrable,
  -- The company that was named to the member. If it changes, the member is asked again.
  company text not null,
  agreed boolean not null,
  answered_at timestamptz not null default now()
);
select private.protect('model_consents');
