#!/usr/bin/python3
"""lines.py DATABASE FILE TABLE: the lines of a CSV file into a table, as most people would write it. The database is a file of SQLite, or the words of a login to PostgreSQL."""
import csv
import sqlite3
import sys

database, file, table = sys.argv[1:]
with open(file, newline="", encoding="utf-8") as text:
    lines = csv.reader(text)
    columns = next(lines)
    into = f"insert into {table} ({', '.join(columns)}) values"
    if "=" in database:
        import psycopg2
        from psycopg2.extras import execute_values

        connection = psycopg2.connect(database)
        execute_values(connection.cursor(), f"{into} %s", lines, page_size=1000)
    else:
        connection = sqlite3.connect(database)
        connection.executemany(f"{into} ({', '.join('?' * len(columns))})", lines)
    connection.commit()
