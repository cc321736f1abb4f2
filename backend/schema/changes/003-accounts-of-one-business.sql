-- An Owner may give a person a password or another address. Until the person chose a password by a mail to that address,
-- the account opens this business alone: its Owner could sign in with it wherever the person works next.
alter table app.persons add column if not exists only_business text;
