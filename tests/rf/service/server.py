"""A SOAP service that checks every request against its own schema, and some servers that misbehave.

    server.py FOLDER    writes FOLDER/ports when it listens: a plain port, another one, and one with TLS
"""
import base64
import datetime
import decimal
import http.server
import io
import os
import ssl
import subprocess
import sys
import threading
import time
import urllib.parse

from spyne import (Application, Array, Boolean, ComplexModel, Date, DateTime, Decimal, Double, Duration, Fault, Float,
                   Integer8, Integer16, Integer32, Integer64, ServiceBase, Time, Unicode, UnsignedInteger8,
                   UnsignedInteger16, UnsignedInteger32, UnsignedInteger64, rpc)
from spyne.protocol.soap import Soap11, Soap12
from spyne.server.wsgi import WsgiApplication

log = []  # what happened since somebody last asked


class Item(ComplexModel):
    __namespace__ = "urn:things"
    _type_info = [("id", Integer32), ("name", Unicode), ("price", Decimal)]


class Dated(Item):
    __namespace__ = "urn:things"
    _type_info = [("day", Date)]


ITEMS = [Dated(id=1, name="Zoë <&> 東京", price=decimal.Decimal("12.50"), day=datetime.date(2024, 1, 31)),
         Dated(id=2, name=None, price=decimal.Decimal("0.05")), Dated(id=3, name="Cup"), Dated(id=4, name="Pot")]
TYPES = dict(flag=Boolean, tiny=Integer8, octet=UnsignedInteger8, short=Integer16, word=UnsignedInteger16, int=Integer32,
             uint=UnsignedInteger32, long=Integer64, ulong=UnsignedInteger64, single=Float, double=Double, exact=Decimal,
             text=Unicode, moment=DateTime, day=Date, clock=Time, span=Duration)


def echo(name, kind):
    def method(_, value):
        return value
    method.__name__ = "echo_" + name
    return rpc(kind, _returns=kind)(method)


Echoes = type(ServiceBase)("Echoes", (ServiceBase,), {"echo_" + name: echo(name, kind) for name, kind in TYPES.items()})


class Shop(ServiceBase):
    @rpc(Integer32, _returns=Array(Dated))
    def items(_, least):
        return [item for item in ITEMS if item.id >= (least or 0)]

    @rpc(Array(Integer32), _returns=Array(Unicode))
    def names(_, ids):
        return [item.name for item in ITEMS if item.id in ids]

    @rpc(Integer32, _returns=Dated)
    def item(_, id):
        return next((item for item in ITEMS if item.id == id), None)

    @rpc(Unicode, _returns=(Integer32, Array(Unicode)), _out_variable_names=("count", "words"))
    def split(_, text):
        return len(text.split()), text.split()

    @rpc(Unicode, Decimal, _returns=Integer32, _out_variable_name="id")
    def add(_, name, price):
        log.append(f"add {name} {price}")
        return 100

    @rpc(Integer32, Unicode, Unicode, _returns=Unicode, _out_variable_name="name")
    def change(_, id, name, before):
        if name == "bad":
            raise Fault("Client", "No such name: « bad »")
        log.append(f"change {id} {before}>{name}")
        return name and name.upper()

    @rpc(Integer32, Unicode)
    def remove(_, id, reason):
        log.append(f"remove {id} {reason}")


class Question(ComplexModel):
    __namespace__ = "urn:things"
    _type_info = [("least", Integer32), ("most", Integer32)]


class OtherStyles(ServiceBase):
    @rpc(Question, _returns=Array(Dated), _body_style="bare", _in_message_name="RangeRequest")
    def between(_, question):
        return [item for item in ITEMS if question.least <= item.id <= (question.most or 9)]

    @rpc(Integer32, _returns=Dated, _body_style="out_bare")
    def fields(_, id):
        return ITEMS[id - 1]

    @rpc(Integer32, _returns=Integer32, _out_variable_name="value")
    def successor(_, value):
        return value + 1


def application(protocol, validator):
    return WsgiApplication(Application([Shop, Echoes, OtherStyles], "urn:shop", in_protocol=protocol(validator=validator),
                                       out_protocol=protocol()))


APPLICATIONS = {"soap11": application(Soap11, "lxml"), "soap12": application(Soap12, "lxml"),
                "lenient": application(Soap11, "soft"), "private": application(Soap11, "lxml"),
                "digest": application(Soap11, "lxml")}
ENVELOPE = '<e:Envelope xmlns:e="http://schemas.xmlsoap.org/soap/envelope/"><e:Body>'
WSDL = '<definitions xmlns="http://schemas.xmlsoap.org/wsdl/"><import location="%s"/></definitions>'
ODD = {"page": "<html><body>Please log in<br></body></html>",
       "unfinished": ENVELOPE + "<itemsResponse><itemsResult><Dated><id>1</id></Dated>",
       "other": ENVELOPE + "<somethingElse/></e:Body></e:Envelope>",
       "entity": '<!DOCTYPE x [<!ENTITY x SYSTEM "file:///etc/passwd">]>' + ENVELOPE +
                 "<itemsResponse><itemsResult><Dated><name>&x;</name></Dated></itemsResult></itemsResponse>"
                 "</e:Body></e:Envelope>"}


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    disable_nagle_algorithm = True

    def log_message(self, *_):
        pass

    def answer(self, status, body=b"", headers=(), length=None):
        self.send_response(status)
        for name, value in [*headers, ("Content-Length", len(body) if length is None else length)]:
            self.send_header(name, value)
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        address = urllib.parse.urlsplit(self.path)
        name, query = address.path.strip("/"), urllib.parse.unquote(address.query)
        body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        if name == "log":
            told = "|".join(each for each in log if each.startswith("(") == (query == "traffic"))
            log.clear()  # before the client can make its next call
            return self.answer(200, told.encode())
        if not hasattr(self, "is_known"):
            self.is_known = log.append("(connection)")
        if query == "wsdl":
            log.append("(wsdl)")
        for header, mark in ("Authorization", "login"), ("Proxy-Authorization", "proxy"):
            if self.headers.get(header, "").startswith("Basic"):
                log.append("(%s %s)" % (mark, base64.b64decode(self.headers[header].split()[1]).decode()))
        if name == "private" and "Authorization" not in self.headers:
            self.answer(401, headers=[("WWW-Authenticate", "Basic")])
        elif name == "digest" and 'Digest username="ann"' not in self.headers.get("Authorization", ""):
            self.answer(401, headers=[("WWW-Authenticate", 'Digest realm="shop", nonce="1", qop="auth"')])
        elif b">hang up<" in body:
            log.append("unanswered")
            self.close_connection = True
        elif name in APPLICATIONS:
            self.serve(APPLICATIONS[name], address, body)
        elif name == "redirect":
            self.answer(307, headers=[("Location", query)])
        elif name == "importing":
            self.answer(200, (WSDL % query).encode())
        elif name in ODD:
            self.answer(200, ODD[name].encode())
        elif name == "cut":
            self.answer(200, ENVELOPE.encode(), length=5000)
            self.close_connection = True
        elif name == "silent":
            time.sleep(120)
        elif name == "endless":
            self.answer(200, ENVELOPE.encode(), length=2**40)
            for _ in range(1024):
                self.wfile.write(b" " * 2**20)
        else:
            self.answer(404, ODD["page"].encode())

    do_POST = do_GET

    def serve(self, app, address, body):
        head = []
        request = {"REQUEST_METHOD": self.command, "PATH_INFO": address.path, "QUERY_STRING": address.query,
                   "CONTENT_TYPE": self.headers.get("Content-Type", ""), "CONTENT_LENGTH": str(len(body)),
                   "HTTP_HOST": self.headers["Host"], "wsgi.url_scheme": "http", "wsgi.input": io.BytesIO(body)}
        content = b"".join(app(request, lambda status, headers: head.extend([int(status[:3]), headers])))
        self.answer(head[0], content, [each for each in head[1] if each[0] != "Content-Length"])


class Server(http.server.ThreadingHTTPServer):
    def handle_error(self, *_):
        pass  # clients hang up on purpose


os.chdir(sys.argv[1])
for who in "server", "client":
    subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-subj",
                    "/CN=" + who, "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", who + ".key", "-out", who + ".crt"],
                   check=True)
    with open(who + ".pem", "w") as both:
        both.write(open(who + ".crt").read() + open(who + ".key").read())
tls = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH, cafile="client.crt")
tls.load_cert_chain("server.pem")
tls.verify_mode = ssl.CERT_REQUIRED
servers = [Server(("127.0.0.1", 0), Handler) for _ in range(3)]
servers[2].socket = tls.wrap_socket(servers[2].socket, server_side=True)
for server in servers:
    threading.Thread(target=server.serve_forever).start()
with open("ports.new", "w") as ports:
    ports.write(" ".join(str(server.server_port) for server in servers))
os.rename("ports.new", "ports")
