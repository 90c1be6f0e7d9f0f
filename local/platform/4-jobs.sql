create schema cron;
create schema net;
create schema vault;
grant usage on schema cron, net, vault to postgres;
