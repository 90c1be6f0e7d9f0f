-- Whether a member lets their files and questions go to the company whose model reads them. For the server alone:
-- `model-consent` writes it, and no function asks the model for a member who hasn't agreed.
create table model_consents (
  user_id uuid primary key references profiles on delete cascade deferrable,
  -- The company that the member was told. Another one needs an answer of its own.
  company text not null,
  agreed boolean not null,
  answered_at timestamptz not null default now()
);
select private.protect('model_consents');
